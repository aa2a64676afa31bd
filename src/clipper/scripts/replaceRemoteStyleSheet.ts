/** The host's script: puts the text of a fetched style sheet where the page names its address. */
function insertedStyle(url: string, content: string): HTMLStyleElement {
  const style = document.createElement('style');
  style.type = 'text/css';
  style.className = 'corvanta-extension';
  style.setAttribute('originalHref', url);
  style.textContent = content;
  return style;
}

/** The text with every import of that address replaced, or nothing when it has none. */
function withoutImports(text: string, url: string, content: string): string | undefined {
  let result = '';
  let copied = 0;
  const keyword = /@import/gi;
  for (let found = keyword.exec(text); found; found = keyword.exec(text)) {
    const end = text.indexOf(';', found.index) + 1;
    if (end === 0) break;
    if (text.slice(found.index, end).includes(url)) {
      result += text.slice(copied, found.index) + content;
      copied = end;
    }
    keyword.lastIndex = end;
  }
  return copied > 0 ? result + text.slice(copied) : undefined;
}

function namesImport(text: string, url: string): boolean {
  return text.split('@import').some((rest, i) => i > 0 && rest.split(';', 1)[0].includes(url));
}

function replaceRemoteStyleSheet(url: string, content: string): void {
  const links = Array.from(document.querySelectorAll('link')).filter(
    link => link.getAttribute('href') === url,
  );
  const last = links.pop();
  for (const link of links) {
    console.debug(`Removing extraneous link: ${link.outerHTML}`);
    link.remove();
  }
  if (last) {
    console.debug('Replacing link with style...');
    last.replaceWith(insertedStyle(url, content));
    return;
  }

  let found = false;
  for (const style of document.querySelectorAll('style')) {
    const text = style.textContent ?? '';
    const replaced = namesImport(text, url) ? withoutImports(text, url, content) : undefined;
    if (replaced === undefined) continue;
    style.textContent = replaced;
    found = true;
  }
  if (!found) {
    console.log(`Couldn't find references for url: ${url}`);
    document.head.append(insertedStyle(url, content));
  }
}

// The host puts the address and the text into these two literals.
export default replaceRemoteStyleSheet('@arg1', '@arg2');
