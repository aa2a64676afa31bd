/** The host's script: the addresses of the style sheets that it has to fetch for the page. */
function matchesMedia(entry: string): boolean {
  // The usual names are answered without asking the browser.
  if (entry === '' || entry === 'all' || entry === 'screen') return true;
  try {
    return matchMedia(entry).matches;
  } catch {
    console.warn(`Error matching media: ${entry}`);
    return false;
  }
}

function findRemoteSheets(): string[] {
  const found: string[] = [];
  const sheets = document.styleSheets;
  if (!sheets || sheets.length === 0) {
    console.log('No style sheets found');
    return found;
  }
  console.log(`style sheets found: ${sheets.length}`);
  for (const sheet of sheets) {
    const media = Array.from(sheet.media ?? []);
    // No media entry means that the sheet applies everywhere; otherwise one match is enough.
    if (media.length > 0 && !media.some(matchesMedia)) {
      console.debug(`No match for media ${media.join(', ')} of ${sheet.href}`);
      continue;
    }
    try {
      const rules = Array.from(sheet.cssRules ?? []);
      if (rules.length === 0 && sheet.href) found.push(sheet.href);
      for (const rule of rules) {
        const { type, href } = rule as CSSImportRule;
        // Type 3 is an import rule. Its address is reported as written, and imports inside the
        // imported sheet aren't followed.
        if (type === 3 && href) found.push(href);
      }
    } catch (error) {
      // Reading cssRules throws for a sheet of another origin, and that is one the host has to
      // fetch.
      if (sheet.href) found.push(sheet.href);
      console.log(String(error));
    }
  }
  return found;
}

/**
 * The export is the list itself, made when the script runs.
 */
export default findRemoteSheets();
