import { setStyleProperty, styleValue } from '../styles';

const lines = 'div, p, h1, h2, h3, h4, h5, h6';
const cells = 'tr, td, th';
const meanings = [
  { attribute: 'align', property: 'text-align', on: `${lines}, ${cells}` },
  { attribute: 'valign', property: 'vertical-align', on: cells },
  { attribute: 'bgcolor', property: 'background-color', on: `table, ${cells}` },
];

/** By `align` an element places a table in it, and aligns only the text beside that. A row aligns all its cells. */
const placesTable = (element: Element, align: string) =>
  align !== 'justify' && element.localName !== 'tr' && !!element.querySelector('table');

/** What the first clients said by attributes is said by styles, as later ones do. */
export function oldAttributesAsStyles(container: Element): void {
  for (const { attribute, property, on } of meanings)
    for (const element of container.querySelectorAll(`:is(${on})[${attribute}]`)) {
      const value = element.getAttribute(attribute)!.toLowerCase();
      const style = element.getAttribute('style');
      element.removeAttribute(attribute);
      const said = attribute === 'align' && placesTable(element, value) ? `-webkit-${value}` : value;
      if (value && !styleValue(style, property))
        element.setAttribute('style', setStyleProperty(style, property, said));
    }
}
