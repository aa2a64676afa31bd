/*
 * Tries the replacement rules enabled in the config when a trigger key goes down, and undoes a
 * replacement if Backspace is the next key. Flags carry the outcome of one key press to the next,
 * and each press sets them anew at its end.
 */
import { loadEmojis } from '../../../common/text/emoticons';
import type { Editor } from '../../base/editor/Editor';
import { BasePlugin, type CommandEvent } from '../../base/plugins/BasePlugin';
import { IMPLEMENTATIONS } from './rules';
import type { TypebehindRule } from './TypebehindRule';
import { tryReplacements } from './tryReplacements';

const triggers = [' ', 'Tab', 'Enter'];

/** Turns what is typed into what it stands for, and back when the user takes it back at once. */
export class TypeBehindListener extends BasePlugin {
  implementations: TypebehindRule[] = [];
  /**
   * While set, a trigger key replaces nothing, so what was just undone isn't replaced again at
   * once.
   */
  private recentUndoCommand = false;
  private recentExecTypebehind = false;
  /** The last key was written after the replacement, in an undo step of its own. */
  private isTriggerWritten = false;

  constructor() {
    super('dravo.listeners.TypeBehindListener');
  }

  override registerFieldObject(editor: Editor): void {
    super.registerFieldObject(editor);
    const { typebehind } = editor.config;
    for (const [name, rules] of Object.entries(IMPLEMENTATIONS))
      if (typebehind[name as keyof typeof IMPLEMENTATIONS]) this.implementations.push(...rules);
    if (typebehind.emoticon) loadEmojis();
  }

  override handleKeyDown(event: KeyboardEvent): boolean {
    const editor = this.editor!;
    let isReplaced = false;
    let isUndone = false;
    if (!this.recentUndoCommand && triggers.includes(event.key))
      isReplaced = tryReplacements(event, this.implementations, editor);
    else if (event.key === 'Backspace' && this.recentExecTypebehind && editor.context.typebehind.undo) {
      this.log.info('Undoing typebehind via backspace key');
      event.preventDefault();
      // If a space was written behind the replacement, the first undo removes the space and the
      // second the replacement; if the key was prevented, one undo is enough.
      if (this.isTriggerWritten) editor.execCommand('undo');
      editor.execCommand('undo');
      isUndone = true;
    }
    this.recentUndoCommand = isUndone;
    this.recentExecTypebehind = isReplaced;
    // A key whose default was not prevented is still to be written by the browser once this
    // returns.
    this.isTriggerWritten = !event.defaultPrevented;
    return isReplaced || isUndone;
  }

  override handleInputMethodKey(): void {
    this.recentUndoCommand = false;
    this.recentExecTypebehind = false;
  }

  /**
   * Undo from elsewhere holds back the next trigger as well, and any other command lifts that.
   */
  override handleAfterExecCommand({ command }: CommandEvent): void {
    this.recentUndoCommand = command === 'undo';
  }
}
