/** Puts a window where the player left it, and tells where they have put it since. */

import type { WindowPlace } from '../runtime';
import type { Session } from './devtools';

type Size = Pick<WindowPlace, 'width' | 'height'>;

/** The free part of the screen that shows most of the window: left, top, width, height. */
const SCREEN = '[screen.availLeft, screen.availTop, screen.availWidth, screen.availHeight]';
/** As much of a window's upper edge has to be on a screen that it can be taken hold of. */
const GRIP = 80;

export class Placement {
  private readonly page: Session;
  private readonly run: (expression: string) => Promise<unknown>;
  /** What a full window goes back to. */
  private normal: Omit<WindowPlace, 'state'> | null = null;

  constructor(page: Session, run: (expression: string) => Promise<unknown>) {
    this.page = page;
    this.run = run;
  }

  /** `contents` is the size of the page itself; the frame around it takes what it needs. */
  async put(contents: Size, place: WindowPlace | null): Promise<void> {
    const { windowId } = await this.page.send('Browser.getWindowForTarget', {});
    if (place) {
      const { state, ...bounds } = place;
      await this.page.send('Browser.setWindowBounds', { windowId, bounds });
      if (await this.isInReach()) {
        this.normal = bounds;
        if (state === 'normal') return;
        await this.page.send('Browser.setWindowBounds', { windowId, bounds: { windowState: state } });
        return;
      }
    }
    // An older browser does not know the request; its page is a little smaller then.
    await this.page.send('Browser.setContentsSize', { windowId, ...contents }).catch(() => {});
    const { bounds } = await this.page.send('Browser.getWindowForTarget', {});
    const [x, y, width, height] = await this.screen();
    const left = x + Math.max(Math.round((width - (bounds.width ?? width)) / 2), 0);
    const top = y + Math.max(Math.round((height - (bounds.height ?? height)) / 2), 0);
    await this.page.send('Browser.setWindowBounds', { windowId, bounds: { left, top } });
  }

  /** The screen that it stood on may have been taken away. */
  private async isInReach(): Promise<boolean> {
    const { bounds } = await this.page.send('Browser.getWindowForTarget', {});
    const { left = 0, top = 0, width = 0 } = bounds;
    const [x, y, screenWidth, screenHeight] = await this.screen();
    const seen = Math.min(left + width, x + screenWidth) - Math.max(left, x);
    return seen >= GRIP && top >= y - GRIP / 2 && top <= y + screenHeight - GRIP;
  }

  private async screen(): Promise<[number, number, number, number]> {
    return (await this.run(SCREEN)) as [number, number, number, number];
  }

  /** Null while the window lies in the task bar. */
  async read(): Promise<WindowPlace | null> {
    const { bounds } = await this.page.send('Browser.getWindowForTarget', {});
    const { left = 0, top = 0, width = 0, height = 0, windowState: state = 'normal' } = bounds;
    if (state === 'minimized') return null;
    if (state === 'normal' || !this.normal) this.normal = { left, top, width, height };
    return { ...this.normal, state };
  }
}
