/** The player's data folder as the game sees it: a flat, case-insensitive list of names. */

import { existsSync, readdirSync, statSync } from 'node:fs';
import path from 'node:path';
import { findCaseInsensitive } from '../lib/kelth2Judge';

const BOOK_FILE = /^BOK\d+\.TXT$/i;

export class ServedFolder {
  private folder: string | null = null;
  /**
   * A folder chosen while a page runs. It is used from the next document on, so that no page reads two
   * folders.
   */
  private next: string | null = null;
  /** Upper-case name to the name on the disk. Listed once per page load, not per request. */
  private names: Map<string, string> | null = null;

  get dir(): string | null {
    return this.folder;
  }

  /** `folder` must have been checked. With null the game asks the player itself. */
  serve(folder: string | null): void {
    this.folder = folder;
    this.next = null;
    this.names = null;
  }

  /** The same, but from the page's next document on. */
  serveNext(folder: string): void {
    this.next = folder;
  }

  documentStarts(): void {
    this.serve(this.next ?? this.folder);
  }

  /** The path of a file, or null. */
  file(name: string): string | null {
    if (this.folder === null) return null;
    try {
      // A failed listing is not cached: the drive may come back.
      this.names ??= new Map(readdirSync(this.folder).map((entry) => [entry.toUpperCase(), entry]));
      let file = path.join(this.folder, this.names.get(name.toUpperCase()) ?? name);
      if (!existsSync(file) && BOOK_FILE.test(name)) {
        const books = findCaseInsensitive(this.folder, 'BOOKS');
        if (books) file = findCaseInsensitive(books, name) ?? path.join(books, name);
      }
      return statSync(file).isFile() ? file : null;
    } catch {
      return null;
    }
  }
}
