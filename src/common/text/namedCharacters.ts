/**
 * The character that a reference such as `&copy;` names; any other text comes back as it is. The build gives
 * this to the markdown parser in place of its table of all names, which the browser has too.
 */
export function decodeHTMLStrict(reference: string): string {
  if (!/^&[a-z][a-z\d]*;$/i.test(reference)) return reference;
  // In an attribute, a known name at the start of an unknown one isn't read.
  const template = document.createElement('template');
  template.innerHTML = `<i title="${reference}"></i>`;
  return template.content.firstElementChild?.getAttribute('title') ?? reference;
}
