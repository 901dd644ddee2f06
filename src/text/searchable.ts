/**
 * A text as searches compare it: without letter case and accents, and with the apostrophe that keyboards type. Names
 * have the printed one.
 */
export const searchable = (text: string): string =>
  text
    .replace(/[’‘ʼ`´]/g, "'")
    .normalize('NFKD')
    .replace(/[\u0300-\u036f]/g, '')
    // Joins the letters of other scripts again.
    .normalize('NFC')
    .toLowerCase()
    // Turkish has two of them.
    .replaceAll('ı', 'i');
