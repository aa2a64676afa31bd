/*
 * Draws one list item as a left part with its prefix and, beside it, the element into which the
 * editor puts the item's content. Attributes and font size are read from the node, but kind, index
 * and level come from outside through `setPrefix`. In return the view reports to the view's
 * numbering when it is made, destroyed or given another `value`.
 */
import type { Node } from 'prosemirror-model';
import type { EditorView, NodeView, ViewMutationRecord } from 'prosemirror-view';
import { editorConfig } from '../../base/config/editorConfig';
import { isSafariBrowser } from '../../base/page/browsers';
import { itemDomAttrs } from '../../base/schema/specs/lists';
import { setAttributes } from '../setAttributes';
import { type ItemPrefix, itemViews, numberingOf, ordinal } from './listNumbering';

const bullets = ['●', '○', '■'];

const { userAgent } = navigator;
const isApple = /Mac|iPhone/.test(userAgent);

/** The system fonts of these clients draw bullets too large. */
function bulletScale(): string | null {
  const { osVersion } = editorConfig.getConfig().env;
  // Asked first, since an iPhone's user agent also contains "Mac": version 17.2 gets 'scale-0-5'
  // here, while an iPhone on 18.0 falls through to 'scale-0-6'.
  if (/iPhone|iPad/.test(userAgent) && /^1[67]\./.test(String(osVersion))) return 'scale-0-5';
  return /Mac|Android/.test(userAgent) ? 'scale-0-6' : null;
}

/** The first text's font size, when all text of the item's first paragraph has one. */
function fontSizeOf(item: Node): { value: number; unit: string } | null {
  const texts = item.firstChild?.children.filter(child => child.isText) ?? [];
  const sizes = texts.map(({ marks }) => marks.find(({ type }) => type.name === 'fontsize'));
  // One text without the mark gives null. An empty paragraph needs the length check, as `every` is
  // true for an empty array. Sizes may differ: 12 followed by 20 gives 12.
  return sizes.length && sizes.every(Boolean) ? (sizes[0]!.attrs as { value: number; unit: string }) : null;
}

const leftPart = document.createElement('div');
leftPart.contentEditable = 'false';
leftPart.className = isSafariBrowser() || isApple ? 'list-left-part' : 'list-left-part user-no-select';
const prefix = document.createElement('span');
prefix.contentEditable = 'false';
prefix.className = 'list-prefix';
leftPart.append(prefix);

export class ListItemView implements NodeView {
  readonly dom = document.createElement('li');
  readonly contentDOM = document.createElement('div');
  private readonly leftPartEl = leftPart.cloneNode(true) as HTMLElement;
  /**
   * Must stay below `leftPartEl`, whose clone it reads: fields are set in their written order.
   */
  private readonly prefixEl = this.leftPartEl.firstChild as HTMLElement;
  private drawn?: ItemPrefix;
  private fontSize: string | null = null;
  private isChecked = false;

  constructor(
    public node: Node,
    readonly view: EditorView,
    readonly getPos: () => number | undefined,
  ) {
    this.dom.className = 'kordo-block';
    this.contentDOM.className = 'list-content';
    this.dom.append(this.leftPartEl, this.contentDOM);
    this.draw();
    itemViews.set(this.dom, this);
    numberingOf(view).itemChanged(this);
  }

  update(node: Node): boolean {
    if (node.type !== this.node.type) return false;
    const { attrs } = this.node;
    this.node = node;
    // Nodes are immutable and typing keeps the same `attrs` object, so comparing identity spares a
    // redraw at each key.
    if (node.attrs !== attrs) {
      this.draw();
      if (node.attrs.value !== attrs.value) numberingOf(this.view).itemChanged(this);
    }
    // The size hangs on marks in the content, which can change while the attributes stay the same.
    this.drawFontSize();
    return true;
  }

  ignoreMutation({ target }: ViewMutationRecord): boolean {
    // Prefix and data attributes are changed by this class itself; the editor must not read that
    // as an edit.
    return !this.contentDOM.contains(target);
  }

  stopEvent = () => false;

  destroy(): void {
    numberingOf(this.view).itemChanged(this);
  }

  setPrefix(prefix: ItemPrefix): void {
    const { drawn } = this;
    const { kind, index, level, displayIndex } = prefix;
    if (
      drawn?.kind === kind &&
      drawn.index === index &&
      drawn.level === level &&
      drawn.displayIndex === displayIndex
    )
      return;
    this.drawn = prefix;
    const { dataset, classList } = this.prefixEl;
    this.leftPartEl.dataset.type = kind;
    // Screen readers tell by this whether a task is done.
    if (kind === 'todolist') this.prefixEl.setAttribute('role', 'checkbox');
    else this.prefixEl.removeAttribute('role');
    // An item's view may move into a list of another kind.
    if (drawn && drawn.kind !== kind) classList.remove('scale-0-5', 'scale-0-6');
    if (kind === 'ol') {
      dataset.index = String(index);
      // An empty or zero `displayIndex` gives way to the ordinal.
      dataset.text = `${displayIndex || ordinal(index, level)}.`;
    } else if (kind === 'ul') {
      // Levels count from 1: level 2 takes '○'.
      dataset.text = bullets[level - 1];
      dataset.prefix = String(level);
      const scale = bulletScale();
      if (scale) classList.add(scale);
    }
  }

  private draw(): void {
    const { checked } = this.node.attrs;
    setAttributes(this.dom, itemDomAttrs(this.node));
    this.isChecked = checked === true;
    if (this.isChecked) this.dom.dataset.checked = 'true';
    else delete this.dom.dataset.checked;
    this.prefixEl.setAttribute('aria-checked', String(this.isChecked));
    this.drawFontSize();
  }

  private drawFontSize(): void {
    const size = fontSizeOf(this.node);
    // A value of 14 with an empty unit becomes "14px"; null later clears the inline size.
    const text = size ? `${size.value}${size.unit || 'px'}` : null;
    if (text === this.fontSize) return;
    this.fontSize = text;
    this.prefixEl.style.fontSize = text ?? '';
    this.prefixEl.classList.toggle('sized', !!text);
  }
}
