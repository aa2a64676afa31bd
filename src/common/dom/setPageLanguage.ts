/**
 * Screen readers choose their voice by it. A host may write "en_US", and Android adds the script, as in
 * "zh_CN_#Hans".
 */
export function setPageLanguage(locale: string): void {
  document.documentElement.lang = locale.split(/_?#/, 1)[0].replaceAll('_', '-');
}
