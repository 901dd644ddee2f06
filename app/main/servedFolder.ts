/** The player's data folder as the game reads it: one flat list of names, whatever the case of their letters. */

import { existsSync, readdirSync, statSync } from 'node:fs';
import path from 'node:path';
import { findCaseInsensitive } from '../lib/kelth2Judge';

const BOOK_FILE = /^BOK\d+\.TXT$/i;

export class ServedFolder {
  private folder: string | null = null;
  /** Chosen while a page plays: a page never reads two folders. */
  private next: string | null = null;
  /** Upper-case name to the name on the disk; one listing for each load of the game page, never one for a request. */
  private names: Map<string, string> | null = null;

  get dir(): string | null {
    return this.folder;
  }

  /** Only a folder that was judged whole comes in here; null lets the game ask by itself. */
  serve(folder: string | null): void {
    this.folder = folder;
    this.next = null;
    this.names = null;
  }

  /** The same, from the page's next document on. */
  serveNext(folder: string): void {
    this.next = folder;
  }

  documentStarts(): void {
    this.serve(this.next ?? this.folder);
  }

  /** The path behind a name, or null. */
  file(name: string): string | null {
    if (this.folder === null) return null;
    try {
      // A listing that fails is not kept: the drive may come back.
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
