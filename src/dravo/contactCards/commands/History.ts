import type { FieldInfo } from '../FieldInfo';
import { normalizeEditableTextElement } from '../normalizeEditableTextElement';
import { plainTextHTMLFromElement } from '../plainTextHTMLFromElement';
import type { Template } from '../Template';
import { TemplatePlugin } from './TemplatePlugin';

interface Step {
  info: FieldInfo;
  before: string;
  after: string;
}

/** A pause in writing ends a step. */
const pause = 1000;

/** Shows the text, with the caret behind what differs from the one before. */
function showText(info: FieldInfo, html: string): void {
  const { node, object } = info;
  const before = node.textContent ?? '';
  node.innerHTML = html;
  if (document.activeElement !== node) {
    normalizeEditableTextElement(info);
    object?.showValue();
    return;
  }
  const text = node.textContent ?? '';
  let place = text.length;
  for (let at = before.length; place && at && text[place - 1] === before[at - 1]; at--) place--;
  const walker = document.createTreeWalker(node, NodeFilter.SHOW_TEXT);
  let piece = walker.nextNode() as Text | null;
  for (; piece && piece.length < place; piece = walker.nextNode() as Text | null) place -= piece.length;
  document.getSelection()?.collapse(piece ?? node, piece ? place : 0);
}

/** Takes back what was written in the card. The browser's own steps end where a field tidies up its text. */
export class History extends TemplatePlugin {
  private readonly texts = new Map<FieldInfo, string>();
  private steps: Step[] = [];
  /** How many of the steps are in the card; those behind them were taken back. */
  private taken = 0;
  private running?: { type: string; time: number };

  constructor(template: Template) {
    super('History', template, ['undo', 'redo']);
  }

  /** The fields are new. */
  clear(): void {
    this.texts.clear();
    this.steps = [];
    this.taken = 0;
  }

  /** Somebody has written in the field. */
  note(info: FieldInfo, { inputType: type, timeStamp: time }: InputEvent): void {
    const before = this.texts.get(info) ?? info.html ?? '';
    const after = plainTextHTMLFromElement(info.node, info.isMultiline);
    if (after === before) return;
    this.texts.set(info, after);
    const { running, steps, taken } = this;
    const last = steps[taken - 1];
    this.running = { type, time };
    if (running?.type === type && time - running.time < pause && last?.info === info) last.after = after;
    else {
      steps.splice(taken, steps.length, { info, before, after });
      this.taken += 1;
    }
  }

  override execCommandInternal(name: string): boolean {
    if (!this.queryCommandValue(name) || this.template.config.readOnly) return false;
    const isUndo = name === 'undo';
    if (isUndo) this.taken -= 1;
    const { info, before, after } = this.steps[this.taken];
    if (!isUndo) this.taken += 1;
    this.running = undefined;
    this.texts.set(info, isUndo ? before : after);
    showText(info, isUndo ? before : after);
    return this.template.execCommand('changes', true);
  }

  override queryCommandValue(name: string): boolean {
    return name === 'undo' ? this.taken > 0 : this.taken < this.steps.length;
  }
}
