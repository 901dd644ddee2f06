/** Gathering nodes in the wild. The order is that of the records of `WORK_NODES_ARCHIVE`: add new ones at the end. */

export const NODE_TREES = ['pine', 'oak', 'cherry', 'teak', 'mahogany', 'ironwood', 'ghostwood'] as const;
export const NODE_VEINS = [
  'iron',
  'copper',
  'tin',
  'lead',
  'sulphur',
  'lodestone',
  'quicksilver',
  'silver',
  'gold',
  'moonstone',
  'dwarvenScrap',
  'platinum',
  'mithril',
  'adamantium',
  'ebony',
  'orichalcum',
] as const;
export type NodeTree = (typeof NODE_TREES)[number];
export type NodeVein = (typeof NODE_VEINS)[number];

export const WORK_NODES = [
  ...NODE_TREES,
  'stump',
  ...NODE_VEINS,
  'boulder',
  'rubble',
  'herbsCommon',
  'herbsUncommon',
  'herbsRare',
  'school',
] as const;
export type WorkNode = (typeof WORK_NODES)[number];
