/** The language of the game that best matches a player's locale (`de-AT` gives `de`), or undefined. */
export function matchLanguage(wished: string, languages: readonly string[]): string | undefined {
  let locale: Intl.Locale;
  try {
    locale = new Intl.Locale(wished).maximize();
  } catch {
    return undefined;
  }
  const { language, script } = locale;
  const spoken = language === 'no' || language === 'nn' ? 'nb' : language;
  return languages.find((code) => {
    const known = new Intl.Locale(code).maximize();
    return known.language === spoken && known.script === script;
  });
}
