/** Restores a window's position, and reports when the player has moved it. */

import path from 'node:path';
import type { WindowOptions, WindowPlace } from '../runtime';
import type { Session } from './devtools';

type Size = Pick<WindowPlace, 'width' | 'height'>;

/** The usable area of the window's current screen: left, top, width, height. */
const SCREEN = '[screen.availLeft, screen.availTop, screen.availWidth, screen.availHeight]';
/** Pixels of a window's title bar that must be on a screen, so that the player can drag it. */
const MIN_VISIBLE_PX = 80;
/** On some systems a window's size includes an invisible border, on others not even the title bar. */
const BORDER_PX = 10;
const TITLE_BAR_PX = 40;

/**
 * Opens the window where the player left it. In kiosk mode a browser does not explain how to leave full screen, which it
 * otherwise does over each window that the game opens. But Edge stores no data in that mode, and on a Mac players could not
 * switch to other programs.
 */
export function placeSwitches(
  { width, height, place }: Pick<WindowOptions, 'width' | 'height' | 'place'>,
  program: string,
  platform: string = process.platform,
): string[] {
  if (!place) return [`--window-size=${width},${height}`];
  const mayBeKiosk = platform !== 'darwin' && !/edge/i.test(path.basename(program));
  return [
    `--window-size=${place.width},${place.height}`,
    `--window-position=${place.left},${place.top}`,
    ...(place.state === 'maximized' ? ['--start-maximized'] : []),
    ...(place.state === 'fullscreen' && mayBeKiosk ? ['--kiosk'] : []),
  ];
}

export class Placement {
  private readonly page: Session;
  private readonly run: (expression: string) => Promise<unknown>;
  /** The position to which a maximized window returns. */
  private normal: Omit<WindowPlace, 'state'> | null = null;

  constructor(page: Session, run: (expression: string) => Promise<unknown>) {
    this.page = page;
    this.run = run;
  }

  /** `contents` is the size of the page without the window's frame. */
  async put(contents: Size, place: WindowPlace | null): Promise<void> {
    const { windowId } = await this.page.send('Browser.getWindowForTarget', {});
    if (place) {
      const { state, ...bounds } = place;
      // Browsers refuse it if the window is in full screen already.
      await this.page.send('Browser.setWindowBounds', { windowId, bounds }).catch(() => {});
      if (await this.isInReach()) {
        this.normal = bounds;
        if (state !== 'normal') {
          await this.page.send('Browser.setWindowBounds', { windowId, bounds: { windowState: state } });
          return;
        }
        const [, , , screenHeight] = await this.screen();
        if (bounds.height <= screenHeight + BORDER_PX) return;
      }
    }
    // Older browsers lack this command; their page is slightly smaller.
    await this.page.send('Browser.setContentsSize', { windowId, ...contents }).catch(() => {});
    const { bounds } = await this.page.send('Browser.getWindowForTarget', {});
    const [x, y, screenWidth, screenHeight] = await this.screen();
    const room = screenHeight - TITLE_BAR_PX;
    const { width: wantedWidth = screenWidth, height: wantedHeight = room } = bounds;
    const width = Math.min(wantedWidth, screenWidth);
    const height = Math.min(wantedHeight, room);
    const left = x + Math.round((screenWidth - width) / 2);
    const top = y + Math.round((screenHeight - height) / 2);
    this.normal = { left, top, width, height };
    await this.page.send('Browser.setWindowBounds', { windowId, bounds: this.normal });
    // Browsers do not keep a window within the screen, for example on a laptop with enlarged text.
    const isTooLarge = width < wantedWidth || height < wantedHeight;
    const windowState = place?.state === 'fullscreen' ? 'fullscreen' : isTooLarge ? 'maximized' : 'normal';
    if (windowState !== 'normal')
      await this.page.send('Browser.setWindowBounds', { windowId, bounds: { windowState } });
  }

  /** The screen of the saved position may no longer exist. */
  private async isInReach(): Promise<boolean> {
    const { bounds } = await this.page.send('Browser.getWindowForTarget', {});
    const { left = 0, top = 0, width = 0 } = bounds;
    const [x, y, screenWidth, screenHeight] = await this.screen();
    const seen = Math.min(left + width, x + screenWidth) - Math.max(left, x);
    return (
      seen >= MIN_VISIBLE_PX && top >= y - MIN_VISIBLE_PX / 2 && top <= y + screenHeight - MIN_VISIBLE_PX
    );
  }

  private async screen(): Promise<[number, number, number, number]> {
    return (await this.run(SCREEN)) as [number, number, number, number];
  }

  /** Null while the window is minimized. */
  async read(): Promise<WindowPlace | null> {
    const { bounds } = await this.page.send('Browser.getWindowForTarget', {});
    const { left = 0, top = 0, width = 0, height = 0, windowState: state = 'normal' } = bounds;
    if (state === 'minimized') return null;
    if (state === 'normal' || !this.normal) this.normal = { left, top, width, height };
    return { ...this.normal, state };
  }
}
