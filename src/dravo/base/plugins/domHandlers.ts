/*
 * Ties event names to the plugin methods that answer them, and says where and in which phase to
 * listen. It is data without logic: an entry that leaves out its optional fields stands for the
 * plain case, and code that reads the table has to apply those defaults itself. The array's order
 * carries meaning, so a new entry's position matters.
 */
import type { BasePlugin } from './BasePlugin';

export interface DomHandler {
  /**
   * Differs in every entry, even where two hear the same browser event: mouseup has no target and
   * so means the field, while winmouseup hears mouseup at the window.
   */
  name: string;
  /** The event's own name, where it differs. */
  eventname?: string;
  /** The field, unless given. */
  target?: 'editor' | 'document' | 'window';
  /**
   * Checked against the plugin class, so renaming a method there without changing its entry here
   * fails to compile.
   */
  handler: keyof BasePlugin;
  /**
   * Needed for scroll: an element's scroll event doesn't bubble, so a listener on the window hears
   * of scrolling inside the page only in the capture phase.
   */
  capture?: boolean;
}

/** The events that plugins hear of beside keys and commands, in the order in which the field listens. */
export const domHandlers: readonly DomHandler[] = [
  { name: 'click', handler: 'handleClick' },
  { name: 'longtouch', handler: 'handleLongTouch' },
  { name: 'dblclick', handler: 'handleDoubleClick' },
  { name: 'mousedown', handler: 'handleMouseDown' },
  { name: 'mouseup', handler: 'handleMouseUp' },
  { name: 'mouseover', handler: 'handleMouseOver' },
  { name: 'mouseout', handler: 'handleMouseOut' },
  { name: 'mousemove', handler: 'handleMouseMove' },
  { name: 'dragstart', handler: 'handleDragStart' },
  { name: 'dragover', handler: 'handleDragOver' },
  { name: 'dragenter', handler: 'handleDragEnter' },
  { name: 'dragleave', handler: 'handleDragLeave' },
  { name: 'dragexit', handler: 'handleDragExit' },
  { name: 'drop', handler: 'handleDrop' },
  { name: 'dragend', handler: 'handleDragEnd' },
  { name: 'textInput', handler: 'handleTextInput' },
  { name: 'input', handler: 'handleInput' },
  { name: 'beforeinput', handler: 'handleBeforeInput' },
  { name: 'compositionstart', handler: 'handleCompositionStart' },
  { name: 'compositionupdate', handler: 'handleCompositionUpdate' },
  { name: 'compositionend', handler: 'handleCompositionEnd' },
  { name: 'copy', handler: 'handleCopy' },
  { name: 'cut', handler: 'handleCut' },
  { name: 'paste', handler: 'handlePaste' },
  { name: 'domupdate', target: 'editor', handler: 'handleDomUpdate' },
  { name: 'beforeexeccommand', target: 'editor', handler: 'handleBeforeExecCommand' },
  { name: 'afterexeccommand', target: 'editor', handler: 'handleAfterExecCommand' },
  { name: 'delayedchange', target: 'editor', handler: 'handleDelayedChange' },
  { name: 'selectionchange', target: 'document', handler: 'handleNativeSelectionChange' },
  { name: 'uniqueselectionchange', target: 'document', handler: 'handleUniqueSelectionChange' },
  { name: 'selectstart', target: 'document', handler: 'handleSelectStart' },
  { name: 'resize', target: 'window', handler: 'handleWindowResize' },
  { name: 'scroll', target: 'window', handler: 'handleScroll', capture: true },
  { name: 'contextmenu', target: 'window', handler: 'handleContextMenu' },
  { name: 'winmouseup', eventname: 'mouseup', target: 'window', handler: 'handleWindowMouseUp' },
  { name: 'winmousedown', eventname: 'mousedown', target: 'window', handler: 'handleWindowMouseDown' },
  { name: 'winmousemove', eventname: 'mousemove', target: 'window', handler: 'handleWindowMouseMove' },
  { name: 'blur', target: 'window', handler: 'handleBlur' },
];
