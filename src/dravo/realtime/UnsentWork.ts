import { fromBase64, toBase64 } from 'lib0/buffer';
import { applyUpdate, type Doc, encodeStateAsUpdate, encodeStateVector } from 'yjs';
import { inertDocument } from '../../common/dom/inertDocument';
import { localStore } from '../../common/storage/localStore';
import { zeroWidthSpace } from '../base/dom/emptiness';
import type { Editor } from '../base/editor/Editor';
import { format } from '../base/editor/format';

/** Without what a load may change: it makes paragraphs of line breaks, and one list of two. */
const textOf = (nodes: Iterable<Node>) =>
  Array.from(nodes, node => node.textContent)
    .join('')
    .replaceAll(zeroWidthSpace, '')
    .replace(/\s+/g, '');

/**
 * Keeps what the service hasn't stored in the browser: a note may be closed offline and opened again, from a
 * copy of the host's that doesn't tell what in it is new.
 */
export class UnsentWork {
  private readonly name: string;
  /** Of a page that never reached the service. */
  private readonly baseKey: string;
  /** What earlier pages have left behind. */
  private readonly inherited = new Map<string, string | null>();
  private storedState?: Uint8Array;
  /** The text of the host's copy: of an app that is ended amid a word nothing newer is left. */
  private savedText = '';

  constructor(
    private readonly editor: Editor,
    private readonly doc: Doc,
  ) {
    const { note, user } = editor.config;
    this.name = `dravo_unsent ${note.guid} ${user.userID ?? ''} `;
    this.baseKey = `${this.name}base`;
  }

  /** `loaded` without what was written into it before the note has ever met the service. */
  baseOf(loaded: readonly ChildNode[]): readonly ChildNode[] {
    const { base, texts } = Object(localStore.getJson(this.baseKey)) as Record<string, unknown>;
    this.savedText = textOf(loaded);
    // Another copy of the note has others' changes in it, which would be taken for this person's.
    if (typeof base !== 'string' || !Array.isArray(texts) || !texts.includes(this.savedText)) return loaded;
    const speak = this.editor.silence();
    try {
      return [...this.editor.plugins.importContents(base, format.VQML).childNodes];
    } finally {
      speak();
    }
  }

  /** The host reads the note. */
  noteCopy(): void {
    this.savedText = textOf(this.editor.field.childNodes);
  }

  /** The note is still to be joined; `loaded` is what it was before this person's changes. */
  keepBase(loaded: readonly ChildNode[]): void {
    const { editor } = this;
    const copy = inertDocument.importNode(editor.field, false);
    copy.append(...loaded.map(node => inertDocument.importNode(node, true)));
    const base = editor.plugins.exportContents(copy, format.VQML);
    const texts = [this.savedText, textOf(editor.field.childNodes)];
    localStore.setItem(this.baseKey, JSON.stringify({ base, texts }));
  }

  /** What was written into it is in the shared document. */
  forgetBase(): void {
    localStore.removeItem(this.baseKey);
  }

  private get copy(): unknown {
    return this.doc.getMap('metadata').get('copy');
  }

  /** What the service lacks of the shared document. */
  keepChanges(): void {
    const { doc, copy } = this;
    const update = toBase64(encodeStateAsUpdate(doc, this.storedState));
    // On a full device its room may be what the changes need.
    this.forgetBase();
    localStore.setItem(this.name + doc.clientID, JSON.stringify({ copy, update }));
  }

  /** The document is the service's: what earlier pages have left goes into it. */
  restore(): void {
    for (const key of localStore.keys()) {
      if (!key.startsWith(this.name) || key === this.baseKey) continue;
      this.inherited.set(key, localStore.getItem(key));
      const { copy, update } = Object(localStore.getJson(key)) as Record<string, unknown>;
      // A note that was begun anew has none of the lines that these changes belong to.
      if (copy === this.copy && typeof update === 'string') applyUpdate(this.doc, fromBase64(update));
    }
  }

  /** The service has stored all. */
  forget(): void {
    this.storedState = encodeStateVector(this.doc);
    localStore.removeItem(this.name + this.doc.clientID);
    // Its page may be open in another window, and have gone on.
    for (const [key, value] of this.inherited)
      if (localStore.getItem(key) === value) localStore.removeItem(key);
    this.inherited.clear();
  }
}
