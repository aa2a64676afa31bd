/** What is left out stands as null, undefined or false. A text is never markup. */
export type Content = string | Node | null | undefined | false;

type Elements = HTMLElementTagNameMap & { font: HTMLElement };

/** An element with the attributes that have a value. */
export function createElement<Name extends keyof Elements>(
  name: Name,
  attributes: Record<string, string | undefined> = {},
  ...content: Content[]
): Elements[Name] {
  const element = document.createElement(name) as Elements[Name];
  for (const [attribute, value] of Object.entries(attributes))
    if (value) element.setAttribute(attribute, value);
  element.append(...content.filter(each => each !== null && each !== undefined && each !== false));
  return element;
}
