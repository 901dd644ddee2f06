/**
 * Whether the browser engine uses vertical sync. It accepts this only as a switch at startup, so the setting
 * is read here.
 */

import { SETTINGS_KEY } from '../../src/core/shell';
import { readPref } from './fileStorage';

export const SETTINGS_PREF = SETTINGS_KEY;
export const VSYNC_OFF_SWITCHES = Object.freeze(['disable-gpu-vsync', 'disable-frame-rate-limit']);

export function savedVSync(root: string): boolean {
  try {
    const settings = JSON.parse(readPref(root, SETTINGS_PREF) || '{}') as { Video?: { VSync?: unknown } };
    const value = settings.Video?.VSync ?? true;
    return String(value).trim().toLowerCase() === 'true';
  } catch {
    return true;
  }
}

export function frameRateSwitches(root: string): string[] {
  return savedVSync(root) ? [] : [...VSYNC_OFF_SWITCHES];
}
