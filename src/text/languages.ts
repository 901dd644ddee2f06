/** Which of the languages that there are suits a player, as their platform names theirs: a region's takes its language's. */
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
