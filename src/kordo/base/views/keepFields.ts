import type { Node } from 'prosemirror-model';
import type { EditorView, NodeView, NodeViewConstructor } from 'prosemirror-view';
import { deepEqual } from '../../../common/data/deepEqual';
import { fieldInUse } from '../../../common/dom/fieldInUse';
import type { Untie } from '../../../common/note/NoteLife';
import { noteLives } from '../editor/noteLives';
import { asUpkeep, showsOthersChange } from '../editor/sharedMetas';
import { withPrivateAttrs } from '../schema/privateAttrs';
import { SetAttrsStep } from './SetAttrsStep';

/** The view of a block that has fields to write in. */
export interface FieldedView extends NodeView {
  /** Whether the field is one of the block's, though it stands elsewhere in the page. */
  ownsField?: (field: Element) => boolean;
}

type Arguments = Parameters<NodeViewConstructor>;
type Create = (...given: Arguments) => FieldedView;
type NameOf = (node: Node) => unknown;
type Field = NonNullable<ReturnType<typeof fieldInUse>>;
const views = new Set<KeptView>();

/** What was finished in blocks that somebody else had deleted, by the block, with what writes it there. */
const finished = new Map<unknown, () => boolean>();

/** `write` answers whether the note holds the block. */
export function writeWhenBack(block: unknown, write: () => boolean): void {
  if (!finished.size) noteLives.current.onEnd(() => finished.clear());
  finished.set(block, write);
}

/** A block appears, which may be one that comes back. */
function giveBack(): void {
  if (!finished.size) return;
  noteLives.current.setTimeout(() => {
    for (const [block, write] of finished) if (write()) finished.delete(block);
  });
}

/** While the note is drawn: a field that goes with its block, and comes back with it, has never lost the focus. */
let drawing: { field: Field; left: Set<KeptView> } | undefined;

/** Its block may have been taken out of the page a moment ago. */
const fieldInHand = () => drawing?.field ?? fieldInUse();

function holdFocus(field: Field): Set<KeptView> {
  if (drawing) return drawing.left;
  const left = new Set<KeptView>();
  drawing = { field, left };
  const { selectionStart: start, selectionEnd: end, selectionDirection } = field;
  // What takes the focus elsewhere on purpose is heard.
  const hush = (event: Event) => {
    if (event.target === field && !(event as FocusEvent).relatedTarget) event.stopImmediatePropagation();
  };
  const types = ['blur', 'focusout', 'focus', 'focusin'];
  for (const type of types) window.addEventListener(type, hush, true);
  const settle = () => {
    const isNowhere = () => !document.activeElement || document.activeElement === document.body;
    const isInUse = document.activeElement === field || isNowhere();
    for (const view of left) view.settle(isInUse ? field : null);
    // A field beside the note is still there when its deleted block has left the focus to the note.
    if (!isInUse || !field.isConnected || !isNowhere()) return;
    field.focus({ preventScroll: true });
    if (start !== null) field.setSelectionRange(start, end, selectionDirection ?? undefined);
  };
  queueMicrotask(() => {
    drawing = undefined;
    try {
      settle();
    } finally {
      for (const type of types) window.removeEventListener(type, hush, true);
    }
  });
  return left;
}

/** A block's view, which can outlive the place that the framework has drawn it for. */
class KeptView {
  private readonly shown: FieldedView;
  private readonly life = noteLives.current;
  private readonly view: EditorView;
  private node: Node;
  /** What the framework holds; nothing while the block isn't in the note. */
  private holder?: NodeView;
  private getPos: Arguments[2];
  private leaveShelf?: Untie;
  /** What the block was like before it moved. */
  private before?: Node;
  private isTakenByOthers = false;

  constructor(
    private readonly nameOf: NameOf,
    create: Create,
    [node, view, getPos, ...decorations]: Arguments,
  ) {
    this.node = node;
    this.view = view;
    this.getPos = getPos;
    this.shown = create(node, view, () => this.getPos(), ...decorations);
    views.add(this);
  }

  /** Whether it shows this block, wherever that stands now. */
  private shows(node: Node): boolean {
    const name = this.nameOf(node);
    return !!name && node.type === this.node.type && this.nameOf(this.node) === name;
  }

  /** Whether this is the view of the block that is drawn anew, and somebody writes in it. */
  isOf(node: Node, view: EditorView, field: Field): boolean {
    if (this.view !== view || this.life !== noteLives.current || !this.shows(node)) return false;
    if (!this.owns(field)) return false;
    if (!this.holder) return true;
    // It can be drawn where it is now before it goes from where it was. But another block may be a copy of it.
    let count = 0;
    view.state.doc.descendants(other => {
      if (this.shows(other)) count++;
    });
    return count === 1;
  }

  /** The framework lets a view go over to the next block: not while somebody writes in one of them. */
  private isAnothers(node: Node): boolean {
    if (!fieldInHand() || this.shows(node)) return false;
    return [...views].some(other => other.view === this.view && other.shows(node));
  }

  moveTo([node, , getPos, ...decorations]: Arguments): boolean {
    if (this.shown.update?.(node, ...decorations) === false) return false;
    this.before = this.node;
    this.node = node;
    this.getPos = getPos;
    this.shown.deselectNode?.();
    this.leaveShelf?.();
    return true;
  }

  /** For one place in the note: what that is told once the view has moved on concerns nobody. */
  hold(): NodeView {
    const { shown } = this;
    const holder: NodeView = {
      dom: shown.dom,
      contentDOM: shown.contentDOM,
      update: (node, ...decorations) => {
        if (this.holder !== holder || this.isAnothers(node)) return false;
        if (shown.update?.(node, ...decorations) === false) return false;
        this.node = node;
        return true;
      },
      destroy: () => {
        if (this.holder === holder) this.leave();
      },
      selectNode: shown.selectNode && (() => shown.selectNode?.()),
      deselectNode: shown.deselectNode && (() => shown.deselectNode?.()),
      setSelection: shown.setSelection && ((...given) => shown.setSelection?.(...given)),
      stopEvent: shown.stopEvent && (event => !!shown.stopEvent?.(event)),
      ignoreMutation: shown.ignoreMutation && (mutation => !!shown.ignoreMutation?.(mutation)),
    };
    this.holder = holder;
    return holder;
  }

  private leave(): void {
    this.holder = undefined;
    this.getPos = () => undefined;
    this.isTakenByOthers = showsOthersChange(this.view.state);
    const field = fieldInHand();
    if (!field || this.life !== noteLives.current || this.life.isOver) this.destroy();
    else holdFocus(field).add(this);
  }

  private owns(field: Element | null): boolean {
    return !!field && (this.shown.dom.contains(field) || !!this.shown.ownsField?.(field));
  }

  /** The note is drawn. Somebody may be writing in a block that another has deleted, and may yet bring back. */
  settle(field: Element | null): void {
    if (this.holder) {
      this.bringPrivateAttrs();
      return;
    }
    const isInUse = this.owns(field);
    if (!this.isTakenByOthers || !isInUse) {
      this.destroy();
      // The field has gone with what the writer has undone: he goes on in the note.
      if (isInUse && !this.view.isDestroyed) this.view.focus();
      return;
    }
    const shelf = document.createElement('div');
    shelf.style.cssText =
      'position: fixed; top: 0; height: 0; overflow: hidden; opacity: 0; pointer-events: none';
    shelf.append(this.shown.dom);
    document.body.append(shelf);
    const check = () => {
      if (!this.owns(document.activeElement)) this.destroy();
    };
    const ties = [
      this.life.listen(document, 'focusout', () => void this.life.setTimeout(check)),
      this.life.onEnd(() => this.destroy()),
    ];
    this.leaveShelf = () => {
      for (const untie of ties) untie();
      this.leaveShelf = undefined;
      shelf.remove();
    };
  }

  /** Without them a file would wait for the host once more, and its field would go. */
  private bringPrivateAttrs(): void {
    const { before, view } = this;
    this.before = undefined;
    const pos = this.getPos();
    const node = pos === undefined ? null : view.state.doc.nodeAt(pos);
    if (!before || !node || pos === undefined) return;
    const attrs = withPrivateAttrs(node.type, node.attrs, before);
    if (!deepEqual(attrs, node.attrs))
      view.dispatch(asUpkeep(view.state.tr.step(new SetAttrsStep(pos, attrs))));
  }

  private destroy(): void {
    if (!views.delete(this)) return;
    this.leaveShelf?.();
    this.shown.destroy?.();
  }
}

/**
 * Somebody writes in a field of a block while another moves that, or deletes it and brings it back. The framework
 * would draw the block anew, without the field; this way it stays, with all that is typed. `nameOf` tells what the
 * block is known by wherever it stands.
 */
export const keepFields =
  (nameOf: NameOf, create: Create): NodeViewConstructor =>
  (...given) => {
    const [node, view] = given;
    const field = fieldInHand();
    const before = field && [...views].find(kept => kept.isOf(node, view, field));
    giveBack();
    if (before) {
      holdFocus(field).add(before);
      if (before.moveTo(given)) return before.hold();
    }
    return new KeptView(nameOf, create, given).hold();
  };
