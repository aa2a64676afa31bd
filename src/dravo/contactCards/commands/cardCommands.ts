/*
 * Clipboard, focus and resource commands of a card, and some left to the browser. Commands that
 * merely answer a question do so in `queryCommandValue` and return false when executed. Cutting
 * builds on the copy command, and pasting brings its input down to one line of text before the
 * browser inserts it.
 */
import { parseInert } from '../../../common/dom/inertDocument';
import { runBrowserCommand } from '../../../common/dom/runBrowserCommand';
import { isBlockNode, isBr } from '../../base/dom/nodeKinds';
import { plainText } from '../../base/dom/plainText';
import { closest } from '../../base/dom/walkNodes';
import { currentRange } from '../../base/range/rangePoints';
import type { Template } from '../Template';
import { TemplatePlugin } from './TemplatePlugin';

export class Copy extends TemplatePlugin {
  constructor(template: Template) {
    super('Copy', template, ['copy']);
  }

  override execCommandInternal(): boolean {
    return false;
  }

  override queryCommandValue(): string {
    const range = currentRange();
    if (!range || range.collapsed) return '';
    // The plugins remove elements from what they are given, so they get a clone and the card stays
    // whole.
    const copied = document.createElement('div');
    copied.append(range.cloneContents());
    // Not the list that the kind of a number is chosen from, nor the line behind a link.
    this.template.editor.plugins.drawIntoCopy(copied);
    // Never an empty string, even if the text is empty. An empty answer therefore means that
    // nothing was selected.
    return JSON.stringify({ plain: plainText(copied) });
  }
}

export class Cut extends TemplatePlugin {
  constructor(template: Template) {
    super('Cut', template, ['cut']);
  }

  override execCommandInternal(): boolean {
    return this.queryCommandValue() !== '';
  }

  /**
   * Asking for the value also deletes the selection, so ask once for each cut. The text is fetched
   * first, because nothing is left to copy after the deletion. If the browser refuses to delete,
   * the answer is empty, and no text counts as cut while it still stands in the card.
   */
  override queryCommandValue(): string {
    const copied = this.template.queryCommandValue('copy') as string;
    return copied && runBrowserCommand('delete') ? copied : '';
  }
}

export class Focus extends TemplatePlugin {
  constructor(template: Template) {
    super('Focus', template, ['focus']);
  }

  override execCommandInternal(): boolean {
    return false;
  }

  override queryCommandValue(): boolean {
    // False in a locked card, whose fields lose the attribute in `setReadOnly`.
    return Boolean(closest(currentRange()?.startContainer.parentNode, '[contenteditable="true"]'));
  }
}

/** What the browser does by itself in a text. */
export class PassThrough extends TemplatePlugin {
  constructor(template: Template) {
    super('PassThrough', template, ['delete', 'forwarddelete', 'selectall']);
  }

  override execCommandInternal(name: string): boolean {
    return runBrowserCommand(name);
  }

  override queryCommandValue(name: string): string {
    return document.queryCommandValue(name);
  }

  override queryCommandEnabled(name: string): boolean {
    return document.queryCommandEnabled(name);
  }
}

interface PasteValue {
  type?: string;
  value?: string;
  values?: { type: string; value: string }[];
}

/**
 * Line breaks around blocks keep words apart that `textContent` would join: two paragraphs "a" and
 * "b" give "a\n\nb" and not "ab". `Paste` later makes "a b" of it.
 */
function textOf(html: string): string {
  const content = parseInert(html);
  for (const element of content.querySelectorAll('*')) {
    if (isBr(element) || isBlockNode(element)) element.after('\n');
    if (isBlockNode(element)) element.before('\n');
  }
  return content.textContent.replace(/^\n+|\n+$/g, '');
}

/**
 * A filled `value` wins over the list, and is read as markup only for `paste` with type `html`;
 * `pasteplain` takes it literally. In the list, markup comes before plain text for both names.
 * Markup without any text gives an empty string and doesn't fall back to the plain entry.
 */
function textToPaste(name: string, { type, value, values = [] }: PasteValue): string {
  if (value) return name === 'paste' && type === 'html' ? textOf(value) : value;
  const find = (kind: string) => values.find(entry => entry.type.includes(kind) && entry.value)?.value;
  const html = find('html');
  return html ? textOf(html) : (find('plain') ?? '');
}

/** A card's values are short texts: what is pasted becomes one line without formatting. */
export class Paste extends TemplatePlugin {
  constructor(template: Template) {
    super('Paste', template, ['paste', 'pasteplain']);
  }

  override execCommandInternal(name: string, value?: PasteValue): boolean {
    if (!value) return false;
    try {
      const text = textToPaste(name, value).replace(/\s+/g, ' ');
      // Of a picture nothing would come, and what is selected would go: a press selects the whole value.
      return text !== '' && runBrowserCommand('inserttext', text);
    } catch (error) {
      this.log.severe('Error with document inserttext', error);
      return true;
    }
  }

  override queryCommandValue(): string {
    return '';
  }
}

export class Resources extends TemplatePlugin {
  constructor(template: Template) {
    super('Resources', template, ['resources']);
  }

  override execCommandInternal(): boolean {
    return false;
  }

  override queryCommandValue(_: string, option?: string): object[] {
    const resources = this.template.resourcesIn(this.template.getElement());
    // The option leaves the answer as it is and logs one warning for each resource.
    if (option === 'neighbors')
      for (const _resource of resources)
        this.log.warning('opt.neighbors not supported for template resources');
    return resources;
  }
}
