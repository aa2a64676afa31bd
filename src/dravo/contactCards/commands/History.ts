import type { StepDirection } from '../../base/field/historyKeys';
import { endOfChange, TextSteps } from '../../base/field/TextSteps';
import type { FieldInfo } from '../FieldInfo';
import { normalizeEditableTextElement } from '../normalizeEditableTextElement';
import { plainTextHTMLFromElement } from '../plainTextHTMLFromElement';
import type { Template } from '../Template';
import { TemplatePlugin } from './TemplatePlugin';

function showText(info: FieldInfo, html: string): void {
  const { node, object } = info;
  const before = node.textContent ?? '';
  node.innerHTML = html;
  if (document.activeElement !== node) {
    normalizeEditableTextElement(info);
    object?.showValue();
    return;
  }
  let place = endOfChange(before, node.textContent ?? '');
  const walker = document.createTreeWalker(node, NodeFilter.SHOW_TEXT);
  let piece = walker.nextNode() as Text | null;
  for (; piece && piece.length < place; piece = walker.nextNode() as Text | null) place -= piece.length;
  document.getSelection()?.collapse(piece ?? node, piece ? place : 0);
}

/** Takes back what was written in the card. The browser's own steps end where a field tidies up its text. */
export class History extends TemplatePlugin {
  private readonly steps = new TextSteps<FieldInfo>();
  private readonly texts = new Map<FieldInfo, string>();

  constructor(template: Template) {
    super('History', template, ['undo', 'redo']);
  }

  /** The fields are new. */
  clear(): void {
    this.steps.clear();
    this.texts.clear();
  }

  /** Somebody has written in the field. */
  note(info: FieldInfo, event: InputEvent): void {
    const before = this.texts.get(info) ?? info.html ?? '';
    const after = plainTextHTMLFromElement(info.node, info.isMultiline);
    this.texts.set(info, after);
    this.steps.note(info, before, after, event);
  }

  override execCommandInternal(name: StepDirection): boolean {
    const step = this.steps.next(name);
    if (!step || this.template.config.readOnly) return false;
    this.steps.take(name);
    this.texts.set(step.place, step.to);
    showText(step.place, step.to);
    return this.template.execCommand('changes', true);
  }

  override queryCommandValue(name: StepDirection): boolean {
    return this.steps.next(name) !== undefined;
  }
}
