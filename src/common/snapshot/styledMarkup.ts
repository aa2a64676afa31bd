/*
 * Turns the children of an element into XHTML that carries its computed style inline, so that it
 * can be drawn apart from the page's style sheets. A writer walks the tree in document order,
 * hands each visible element to the method for its kind and gathers markup, rules and font
 * families on the way. Pictures load while the walk goes on, and their markup is awaited at the
 * end.
 */
import { escapeMarkup } from '../text/escapeMarkup';
import { breathe } from '../timing/breathe';
import { toDataUrl } from './dataUrls';
import { dependent, inherited, ofDrawings, own } from './styleProperties';

/** What an element looks like without any style. */
let plainStyle: Map<string, string> | undefined;

function plain(): Map<string, string> {
  if (plainStyle) return plainStyle;
  const element = document.createElement('div');
  element.style.all = 'initial';
  element.style.display = 'none';
  document.body.append(element);
  const style = getComputedStyle(element);
  plainStyle = new Map(own.map(name => [name, style.getPropertyValue(name)]));
  // The probe was hidden by display none, so the initial value is put back here.
  plainStyle.set('display', 'inline');
  // Only now, because a computed style is live and loses its values when the element leaves the
  // page.
  element.remove();
  return plainStyle;
}

type Style = Pick<CSSStyleDeclaration, 'getPropertyValue'>;

/** Markup that looks like an element of the page wherever it stands: its style is written into it. */
export interface StyledMarkup {
  markup: string;
  /** Rules for what style alone makes: texts before and after an element. */
  rules: string;
  families: ReadonlySet<string>;
}

class MarkupWriter {
  /**
   * In document order. A picture that still loads holds its place as a promise.
   */
  readonly parts: (string | Promise<string>)[] = [];
  readonly rules: string[] = [];
  readonly families = new Set<string>();
  private readonly since = { time: performance.now() };

  /**
   * `around` is the style of the parent as written, against which inherited properties are
   * compared. At the top it is null, so all of them are written there. A hidden element is left
   * out with all that it holds.
   */
  async write(element: Element, around: Style | null): Promise<void> {
    await breathe(this.since);
    const style = getComputedStyle(element);
    if (style.display === 'none') return;
    if (element instanceof SVGSVGElement) this.drawing(element, style, around);
    else if (element instanceof HTMLImageElement) this.picture(element.src, style, around, element);
    else if (element instanceof HTMLCanvasElement) this.canvas(element, style, around);
    else if (element instanceof HTMLVideoElement) this.picture(element.poster, style, around);
    else if (element instanceof HTMLInputElement && element.type === 'range')
      this.slider(element, style, around);
    else await this.box(element, style, around);
  }

  private async box(element: Element, style: Style, around: Style | null): Promise<void> {
    const name = element.localName;
    if (name === 'br') {
      this.parts.push('<br/>');
      return;
    }
    // These shape the table or the list and can't be said in style. A later part of a cut list
    // carries its first number in `start`.
    const numbers = ['colspan', 'rowspan', 'start']
      .filter(attribute => element.hasAttribute(attribute))
      .map(attribute => ` ${attribute}="${escapeMarkup(element.getAttribute(attribute)!)}"`);
    const names = this.generated(element, style);
    // Without its own meaning a field is a box with its text.
    const tag = /^(?:table|thead|tbody|tfoot|tr|td|th|colgroup|col|ol|ul|li)$/.test(name) ? name : 'span';
    this.parts.push(`<${tag}${names}${numbers.join('')}${this.styleAttribute(style, around)}>`);
    // What was typed into a field is in its value, not in its child nodes.
    if (element instanceof HTMLInputElement || element instanceof HTMLTextAreaElement)
      this.parts.push(escapeMarkup(element.value));
    else {
      for (const child of element.childNodes) {
        if (child instanceof Text) this.parts.push(escapeMarkup(child.data));
        else if (child instanceof Element) await this.write(child, style);
      }
    }
    this.parts.push(`</${tag}>`);
  }

  /**
   * Writes only what differs: inherited properties from the parent's, own ones from those of an
   * unstyled element. A dependent group is written whole as soon as the property it hangs on has
   * another value than `unless`. The font family is noted even when it isn't written, so that its
   * font is brought along.
   */
  private declarations(style: Style, around: Style | null): string {
    const written: string[] = [];
    const put = (name: string) => written.push(`${name}:${style.getPropertyValue(name)}`);
    for (const name of inherited)
      if (style.getPropertyValue(name) !== around?.getPropertyValue(name)) put(name);
    for (const name of own) if (style.getPropertyValue(name) !== plain().get(name)) put(name);
    for (const [on, unless, properties] of dependent) {
      if (style.getPropertyValue(on) !== unless) for (const name of properties) put(name);
    }
    this.families.add(style.getPropertyValue('font-family'));
    return written.join(';');
  }

  /**
   * `more` must begin with a semicolon, as it follows the declarations directly. Standing last, it
   * wins over them.
   */
  private styleAttribute(style: Style, around: Style | null, more = ''): string {
    return ` style="${escapeMarkup(this.declarations(style, around) + more)}"`;
  }

  /** Texts that the style sheet puts before and after the element's own. */
  private generated(element: Element, style: Style): string {
    let className = '';
    for (const place of ['::before', '::after']) {
      const part = getComputedStyle(element, place);
      if (['none', 'normal', ''].includes(part.content) || part.display === 'none') continue;
      // The number of rules so far makes the name unique: after three rules it is g3, and if both
      // places have a text, the next element gets g5 at the earliest.
      className ||= `g${this.rules.length}`;
      // The element's own style is what such a text inherits from. Markup is not escaped here, as
      // elementToPng does that for all rules together.
      this.rules.push(`.${className}${place}{content:${part.content};${this.declarations(part, style)}}`);
    }
    return className && ` class="${className}"`;
  }

  /** A picture that can't be had leaves its place empty. */
  private picture(source: string, style: Style, around: Style | null, shown?: HTMLImageElement): void {
    const missing = `<span${this.styleAttribute(style, around, ';background-color:rgba(128,128,128,0.2)')}></span>`;
    const draw = (data: string | undefined) =>
      data ? `<img${this.styleAttribute(style, around)} src="${escapeMarkup(data)}"/>` : missing;
    // Not awaited here, so pictures load side by side. One that fails gives undefined instead of
    // an error and doesn't spoil the others.
    this.parts.push(source ? toDataUrl(source, shown).then(draw) : missing);
  }

  private canvas(element: HTMLCanvasElement, style: Style, around: Style | null): void {
    // Left empty when the canvas can't be read, which `picture` takes as missing.
    let data = '';
    try {
      data = element.toDataURL();
    } catch {
      // It holds a picture of another origin.
    }
    this.picture(data, style, around);
  }

  /** The browser draws it there, too. */
  private slider({ min, max, value }: HTMLInputElement, style: Style, around: Style | null): void {
    // The drawing's rules unset every look, so the browser's own has to be asked for again.
    const look = `;accent-color:${style.getPropertyValue('accent-color')};-webkit-appearance:auto;appearance:auto`;
    const bounds = ` min="${escapeMarkup(min)}" max="${escapeMarkup(max)}" value="${escapeMarkup(value)}"`;
    this.parts.push(`<input type="range"${bounds}${this.styleAttribute(style, around, look)}/>`);
  }

  /** Symbols of the page's sprite travel with the drawing that shows them. */
  private drawing(svg: SVGSVGElement, style: Style, around: Style | null): void {
    const copy = svg.cloneNode(true) as SVGSVGElement;
    const live = svg.querySelectorAll('*');
    // The copy is not in the page and has no computed style, so each part takes that of the live
    // one at the same index. Both lists are fixed beforehand, and replacing a part shifts nothing.
    copy.querySelectorAll('*').forEach((part, index) => {
      const partStyle = getComputedStyle(live[index]);
      const declarations = ofDrawings.map(name => `${name}:${partStyle.getPropertyValue(name)}`).join(';');
      const reference = part.getAttribute('href') ?? part.getAttribute('xlink:href');
      const symbol = reference?.startsWith('#') && document.getElementById(reference.slice(1));
      if (part.localName !== 'use' || !symbol) {
        part.setAttribute('style', declarations);
        return;
      }
      const group = document.createElementNS(svg.namespaceURI, 'g');
      // Cloned, because appending the nodes themselves would take them out of the page's sprite.
      group.append(...[...symbol.childNodes].map(child => child.cloneNode(true)));
      part.replaceWith(group);
    });
    copy.setAttribute('style', '');
    const markup = new XMLSerializer().serializeToString(copy);
    // The root's empty style marks the place and is the first in the text. A function gives the
    // replacement, as a dollar sign in a plain string could have a special meaning.
    this.parts.push(markup.replace(' style=""', () => this.styleAttribute(style, around)));
  }
}

/** What an element holds. Its own place on the page, and whether it shows there, are left out. */
export async function styledMarkup(element: Element): Promise<StyledMarkup> {
  const writer = new MarkupWriter();
  for (const child of element.children) await writer.write(child, null);
  const markup = (await Promise.all(writer.parts)).join('');
  return { markup, rules: writer.rules.join('\n'), families: writer.families };
}
