/** Gives an element exactly these attributes, `class` apart. */
export function setAttributes(element: HTMLElement, attributes: Record<string, string | undefined>): void {
  // The list of attributes is live and shrinks with each removal, so a copy is walked.
  for (const { name } of Array.from(element.attributes)) {
    if (name !== 'class' && !(name in attributes)) element.removeAttribute(name);
  }
  for (const name in attributes) {
    const value = attributes[name];
    // An attribute listed as undefined is removed; the loop above spares it, as its name is
    // present.
    if (value === undefined) element.removeAttribute(name);
    else if (name === 'style') element.style.cssText = value;
    else if (element.getAttribute(name) !== String(value)) element.setAttribute(name, value);
  }
}
