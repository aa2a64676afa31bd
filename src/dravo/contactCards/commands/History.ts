import type { StepDirection } from '../../../common/dom/undo/historyKeys';
import { endOfChange, TextSteps } from '../../../common/dom/undo/TextSteps';
import type { FieldInfo } from '../FieldInfo';
import { normalizeEditableTextElement } from '../normalizeEditableTextElement';
import { unfinishedHTMLFromElement } from '../plainTextHTMLFromElement';
import type { Template } from '../Template';
import { TemplatePlugin } from './TemplatePlugin';

/** Shows the text, which is markup as the field has it, and answers what it reads. */
function show(info: FieldInfo, html: string): string {
  const { node, isMultiline } = info;
  node.innerHTML = html;
  info.html = html;
  return isMultiline
    ? Array.from(node.children, line => line.textContent).join('\n')
    : (node.textContent ?? '');
}

function showStep(info: FieldInfo, from: string, to: string): void {
  const before = show(info, from);
  const text = show(info, to);
  const { node, object, isMultiline } = info;
  if (document.activeElement !== node) {
    normalizeEditableTextElement(info);
    object?.showValue();
    return;
  }
  const lines = text.slice(0, endOfChange(before, text)).split('\n');
  const line = isMultiline ? node.children[lines.length - 1] : node;
  const isEmpty = !line.textContent;
  document.getSelection()?.collapse(isEmpty ? line : line.firstChild, isEmpty ? 0 : lines.at(-1)!.length);
}

/** Takes back what was written in the card. The browser's own steps end where a field tidies up its text. */
export class History extends TemplatePlugin {
  private readonly steps = new TextSteps<FieldInfo>();

  constructor(template: Template) {
    super('History', template, ['undo', 'redo']);
  }

  /** The fields are new. */
  clear(): void {
    this.steps.clear();
  }

  /** Somebody has written in the field. */
  note(info: FieldInfo, event: InputEvent): void {
    const before = info.html ?? '';
    info.html = unfinishedHTMLFromElement(info.node, info.isMultiline);
    this.steps.note(info, before, info.html, event);
  }

  override execCommandInternal(name: StepDirection): boolean {
    const step = this.steps.next(name);
    if (!step || this.template.config.readOnly) return false;
    this.steps.take(name);
    showStep(step.place, step.from, step.to);
    return this.template.execCommand('changes', true);
  }

  override queryCommandValue(name: StepDirection): boolean {
    return this.steps.next(name) !== undefined;
  }
}
