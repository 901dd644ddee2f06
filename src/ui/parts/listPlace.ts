import { createContext } from 'preact';

/** Where a window wants the entries of a chooser, if it has a list of its own; null beside the details. */
export const ListPlace = createContext<HTMLElement | null>(null);
