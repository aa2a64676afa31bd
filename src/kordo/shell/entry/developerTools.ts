/*
 * Gives an editor console tools: one draws a ProseMirror node as an XML tree, the others switch
 * logging of transactions, notifications and DOM selection changes. `installDeveloperTools`
 * attaches them, then runs the transaction and selection switches with the values kept in
 * `localStore`. Those two switches write their state back and work by replacing functions, on the
 * view's props or on `Selection.prototype`, while keeping the replaced ones to restore later. The
 * text helpers condense a transaction into the one line under which its trace is grouped.
 */
import type { Fragment, Node } from 'prosemirror-model';
import type { Transaction } from 'prosemirror-state';
import {
  AddMarkStep,
  RemoveMarkStep,
  ReplaceAroundStep,
  ReplaceStep,
  type Step,
} from 'prosemirror-transform';
import type { EditorView } from 'prosemirror-view';
import { localStore } from '../../../common/storage/localStore';
import { changedRanges } from '../../base/document/selectionRanges';
import { metaOf } from '../../base/editor/frameworkInternals';

interface PrintOptions {
  pos?: boolean;
  depth?: boolean;
  size?: boolean;
  marks?: boolean;
  attrs?: boolean;
  /** Stands for all of them; the default. */
  all?: boolean;
}

/** What the tools add to the editor, for use from the console. */
export interface DeveloperTools {
  print(node?: Node, options?: PrintOptions): Element;
  logTransactions(on: boolean): void;
  logNotifications(on: boolean): void;
  logSelections(on: boolean): void;
}

/**
 * A separate XML document keeps the capitals in node and attribute names, which an HTML document
 * would turn to lower case.
 */
const elements = document.implementation.createDocument(null, 'note');

/**
 * `JSON.stringify` returns undefined for undefined, hence the fallback. A string loses its outer
 * quotes, while an object stays JSON.
 */
function attributeText(value: unknown): string {
  return (JSON.stringify(value) ?? 'undefined').replace(/^"([\s\S]*)"$/, '$1');
}

/**
 * `pos` is the position before the node. A depth of -1 marks the root, whose children are counted
 * from 0 and which shows no position of its own.
 */
function inspect(node: Node, options: PrintOptions, pos: number, depth: number): Element | Text {
  const shows = (part: keyof PrintOptions) => options.all || options[part];
  const marks = node.marks.map(mark => `${mark.type.name},`).join('');
  // Unmarked text needs no element. Marked text gets one, as `_marks` needs something to sit on.
  if (node.isText && !marks) return elements.createTextNode(JSON.stringify(node.text));
  const element = elements.createElement(node.type.name);
  const isDoc = depth < 0;
  // With all parts shown, a paragraph `ab` at the start of the document gets `0:<0>[4]`: two
  // letters and the paragraph's two boundaries make 4.
  const where = [
    !isDoc && shows('pos') && `${pos}:`,
    !isDoc && shows('depth') && `<${depth}>`,
    shows('size') && `[${node.nodeSize}]`,
  ];
  element.setAttribute('__', where.filter(Boolean).join(''));
  if (marks && shows('marks')) element.setAttribute('_marks', marks);
  if (node.isText) {
    element.append(JSON.stringify(node.text));
    return element;
  }
  // Defaults are compared by identity, so an object equal to its default but not the same one is
  // still shown.
  if (shows('attrs'))
    for (const [name, value] of Object.entries(node.attrs))
      if (value !== node.type.spec.attrs?.[name].default)
        element.setAttribute(name.replace(/[\s"'>/=]/g, ''), attributeText(value));
  // A node's opening boundary takes one position: in a parent at 5, the child at offset 0 stands
  // at 6. The root has none to count.
  node.forEach((child, offset) => {
    element.append(inspect(child, options, isDoc ? offset : pos + 1 + offset, depth + 1));
  });
  return element;
}

/**
 * A paragraph `ab` becomes `paragraph>"ab"`. Siblings are put in brackets, and an empty fragment
 * gives an empty string.
 */
function contentText(content: Fragment): string {
  const nodes = content.content.map(node => {
    if (node.isText) return JSON.stringify(node.text);
    return node.type.name + (node.childCount ? `>${contentText(node.content)}` : '');
  });
  return nodes.length > 1 ? `[ ${nodes.join(', ')} ]` : (nodes[0] ?? '');
}

function stepText(step: Step): string {
  if (step instanceof ReplaceAroundStep) {
    if (!step.slice.size) return `removeAround from: ${step.from} to: ${step.to}`;
    return `replaceAround: ${contentText(step.slice.content)} from: ${step.from} to: ${step.to}`;
  }
  if (step instanceof ReplaceStep) {
    const length = step.to - step.from;
    const content = contentText(step.slice.content);
    if (!length) return `insert: ${content} `;
    return step.slice.size ? `replace: ${length} pos with ${content} ` : `delete: ${length} pos `;
  }
  if (step instanceof AddMarkStep) return `addMark: ${step.mark.type.name} `;
  return step instanceof RemoveMarkStep ? `removeMark: ${step.mark.type.name} ` : '';
}

/** JSON without documents and without what was written before. */
function metaText(value: unknown): string | undefined {
  // Leaving out objects already met also ends cycles, at which `JSON.stringify` would throw.
  const seen = new Set<unknown>();
  return JSON.stringify(value, (_key, part) => {
    if (typeof part !== 'object' || part === null) return part;
    if (seen.has(part) || 'nodeSize' in part) return;
    seen.add(part);
    return part;
  });
}

/** One line that says what a transaction does. */
function transactionText(tr: Transaction): string {
  // Meta is written just for transactions without steps. Typing `x` with the caret at 5 gives
  // `sel: 6 insert: "x" `, while several steps are summed up as ranges.
  const meta = metaOf(tr);
  let text = '';
  if (!tr.steps.length) for (const key in meta) text += `${key}: ${metaText(meta[key])} `;
  if (tr.selectionSet || tr.docChanged) {
    const { selection } = tr;
    text += `sel: ${selection.empty ? selection.head : JSON.stringify(selection)} `;
  }
  if (tr.steps.length > 1) text += `changes:${JSON.stringify(changedRanges(tr))} `;
  return tr.steps.length === 1 ? text + stepText(tr.steps[0]) : text;
}

type Dispatch = (this: EditorView, tr: Transaction) => void;

function transactionLogger(view: EditorView) {
  let saved: Dispatch | undefined;
  return (on: boolean) => {
    localStore.setItem('wj_logTr', JSON.stringify(on));
    // Switching on twice would save the logging wrapper as the original, and switching off could
    // then no longer remove it.
    if (on === Boolean(saved)) return;
    if (on) {
      const dispatch = view.props.dispatchTransaction as Dispatch;
      saved = dispatch;
      view.setProps({
        dispatchTransaction(this: EditorView, tr: Transaction) {
          console.groupCollapsed(`TR ${transactionText(tr)}`);
          console.trace('Transaction =', tr);
          console.groupEnd();
          dispatch.call(this, tr);
        },
      });
    } else {
      view.setProps({ dispatchTransaction: saved });
      saved = undefined;
    }
    console.log(`logTransactions ${on ? 'enabled' : 'disabled'}`);
  };
}

/**
 * Kept for the whole module, since `Selection.prototype` is shared by the page and must be wrapped
 * once, however many editors there are.
 */
let ownSetters: Pick<Selection, 'setBaseAndExtent' | 'addRange'> | undefined;

function logSelections(on: boolean): void {
  localStore.setItem('wj_trackRange', JSON.stringify(on));
  const { prototype } = Selection;
  if (on === Boolean(ownSetters)) return;
  if (ownSetters) {
    Object.assign(prototype, ownSetters);
    ownSetters = undefined;
  } else {
    const { setBaseAndExtent, addRange } = prototype;
    ownSetters = { setBaseAndExtent, addRange };
    // A plain function, not an arrow, so that `this` is the selection the caller used.
    prototype.setBaseAndExtent = function (...ends) {
      console.warn('selection set to ', ...ends);
      setBaseAndExtent.apply(this, ends);
    };
    prototype.addRange = function (range) {
      const { startContainer, startOffset, endContainer, endOffset } = range;
      console.warn('selection set to ', startContainer, startOffset, endContainer, endOffset);
      addRange.call(this, range);
    };
  }
  console.log(`logSelections ${on ? 'enabled' : 'disabled'}`);
}

/** Puts the tools on the editor and turns on what the developer had on before. */
export function installDeveloperTools(editor: { readonly view: EditorView } & Partial<DeveloperTools>): void {
  const { view } = editor;
  editor.print = (node = view.state.doc, options = { all: true }) => inspect(node, options, 0, -1) as Element;
  // An existing logger is kept on a second call: a new one would not know that dispatching is
  // already wrapped.
  editor.logTransactions ??= transactionLogger(view);
  editor.logNotifications = on => localStore.setItem('wj_logNotify', on ? '' : 'false');
  editor.logSelections = logSelections;
  const isOn = (key: string) => localStore.getItem(key) === 'true';
  editor.logTransactions(isOn('wj_logTr'));
  editor.logSelections(isOn('wj_trackRange'));
}
