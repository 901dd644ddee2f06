/** Accents above and below letters, by their combining Unicode characters. */
export const MARKS_ABOVE: Readonly<Record<string, readonly string[]>> = {
  '\u0300': ['#.', '.#'],
  '\u0301': ['.#', '#.'],
  '\u0302': ['.#.', '#.#'],
  '\u0303': ['.#.#', '#.#.'],
  '\u0304': ['...', '###'],
  '\u0306': ['#.#', '.#.'],
  '\u0307': ['.', '#'],
  '\u0308': ['...', '#.#'],
  '\u0309': ['##', '.#'],
  '\u030a': ['##', '##'],
  '\u030b': ['.#.#', '#.#.'],
  '\u030c': ['#.#', '.#.'],
  '\u0313': ['.#', '#.'],
  // Starts at the letter's upper right corner.
  '\u031b': ['.....#', '....#.'],
};
export const MARKS_BELOW: Readonly<Record<string, readonly string[]>> = {
  '\u0323': ['.', '#'],
  '\u0326': ['.#', '#.'],
  '\u0327': ['.#', '#.'],
  '\u0328': ['#.', '.#'],
};
