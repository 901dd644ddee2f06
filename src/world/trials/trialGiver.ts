/** The person who gives the quests of trials. */
export const GIVER = { npc: 'trial', name: 'Orla Fenn', sex: 'female', faction: 0, site: null } as const;
