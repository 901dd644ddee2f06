/** Companions and party members in a column at the left, each with a portrait and health. */

import { PLAYER_ID } from '../../life/family/family';
import { faceDescriptor, faceKeyOf, type PartyEntry } from '../../rules/character/facePose';
import { createFaceLoader, type FaceBox, type FaceLoader, Portraits } from './portraits';
import './partyPanel.css';

/** Keep one record per member while they are in the party. The player's own id is `PLAYER_ID`. */
export interface PartyMember extends PartyEntry {
  readonly name: string;
  /** Fraction of their health; null if unknown. */
  readonly health: number | null;
  /** Their place or state, unless they are here and well. */
  readonly note?: string;
  readonly leads?: boolean;
  /** Not in the world now: the portrait is grey. */
  readonly isAway?: boolean;
}

export interface PartyPanel {
  readonly element: HTMLElement;
  /** Call once a frame. */
  update(members: readonly PartyMember[]): void;
  end(): void;
}

/** Health is shown in this many steps, because smaller changes are not visible. */
const HEALTH_STEPS = 50;

class MemberBox implements FaceBox {
  readonly element = document.createElement('figure');
  faceKey = '';
  member: PartyMember | null = null;
  readonly #portrait = document.createElement('canvas');
  readonly #name = document.createElement('b');
  readonly #note = document.createElement('small');
  readonly #bar = document.createElement('div');
  readonly #health = document.createElement('i');
  #shown = -1;

  constructor() {
    const words = document.createElement('figcaption');
    this.#portrait.width = this.#portrait.height = 1;
    this.#bar.className = 'bar';
    this.#bar.append(this.#health);
    words.append(this.#name, this.#bar, this.#note);
    this.element.append(this.#portrait, words);
  }

  paint(art: ImageData): void {
    this.#portrait.width = art.width;
    this.#portrait.height = art.height;
    this.#portrait.getContext('2d')?.putImageData(art, 0, 0);
  }

  /** Removes the previous member's face. */
  clear(): void {
    this.#portrait.width = this.#portrait.height = 1;
  }

  show({ name, health, note = '', leads = false, isAway = false }: PartyMember): void {
    if (this.#name.textContent !== name) this.#name.textContent = name;
    if (this.#note.textContent !== note) this.#note.textContent = note;
    this.element.classList.toggle('leads', leads);
    this.element.classList.toggle('away', isAway);
    const steps = health === null ? -1 : Math.ceil(Math.min(1, Math.max(0, health)) * HEALTH_STEPS);
    if (steps === this.#shown) return;
    this.#shown = steps;
    this.#bar.hidden = steps < 0;
    this.element.classList.toggle('down', steps === 0);
    this.#health.style.transform = `scaleX(${Math.max(0, steps) / HEALTH_STEPS})`;
  }
}

export function createPartyPanel(loadFace: FaceLoader = createFaceLoader()): PartyPanel {
  const element = document.createElement('div');
  element.className = 'party';
  const portraits = new Portraits(loadFace);
  const boxes: MemberBox[] = [];
  return {
    element,
    update(members) {
      while (boxes.length > members.length) boxes.pop()!.element.remove();
      for (const [place, member] of members.entries()) {
        let box = boxes[place];
        if (!box) {
          box = new MemberBox();
          boxes.push(box);
          element.append(box.element);
        }
        box.show(member);
        if (member === box.member) continue;
        box.member = member;
        const face = faceDescriptor(member, { currentId: PLAYER_ID });
        const faceKey = faceKeyOf(face);
        if (faceKey === box.faceKey) continue;
        box.clear();
        portraits.request(box, faceKey, face);
      }
    },
    end: () => portraits.end(),
  };
}
