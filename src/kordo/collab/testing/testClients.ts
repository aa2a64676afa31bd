import type { Node } from 'prosemirror-model';
import { EditorState, type Plugin, TextSelection } from 'prosemirror-state';
import { EditorView } from 'prosemirror-view';
import { applyUpdate, Doc, encodeStateAsUpdate, encodeStateVector } from 'yjs';
import { schema } from '../../base/testing/noteView';
import { writeFirstVersion } from '../binding/joining/firstVersion';
import { noteFragment } from '../binding/sharedTypes';
import { ySyncPlugin } from '../binding/ySyncPlugin';
import { yUndoPlugin } from '../binding/yUndoPlugin';

/** For tests: one page that has a shared note open. */
export interface Client {
  doc: Doc;
  view: EditorView;
  /** What it has sent and others haven't taken yet. */
  outbox: Uint8Array[];
}

const clients: Client[] = [];

/**
 * `saved` is there for an ordinary note that becomes a shared one: what its host has of it. `loaded` is what the page
 * had read before it saved that.
 */
export function openShared(
  blocks: readonly Node[] = [],
  plugins: readonly Plugin[] = [],
  clientID = clients.length + 1,
  saved?: readonly Node[],
  loaded?: readonly Node[],
): Client {
  const doc = new Doc({ gc: false });
  // It decides the order of what is written at one place at once.
  doc.clientID = clientID;
  const fragment = noteFragment(doc);
  const outbox: Uint8Array[] = [];
  doc.on('update', (update, origin) => origin !== 'REMOTE' && outbox.push(update));
  const mount = document.body.appendChild(document.createElement('div'));
  const getFallbackNode = () => schema.nodes.fallback.create();
  const note = blocks.length ? schema.nodes.doc.create(null, blocks) : undefined;
  const [own, older] = [saved, loaded].map(read => read && schema.nodes.doc.create(null, read));
  const written = note && own && writeFirstVersion(doc, note, own, undefined, older && [older]);
  const view = new EditorView(
    { mount },
    {
      state: EditorState.create({
        schema,
        doc: note,
        plugins: [yUndoPlugin(fragment), ySyncPlugin(fragment, { getFallbackNode, written }), ...plugins],
      }),
    },
  );
  const client = { doc, view, outbox };
  clients.push(client);
  return client;
}

export function closeAll(): void {
  for (const { view } of clients.splice(0)) {
    view.destroy();
    view.dom.remove();
  }
}

/** The binding starts with its first timer. */
export const started = (): Promise<void> => new Promise(resolve => setTimeout(resolve));

/** What a reconnect does: each learns what it lacks. */
export function synchronize(...group: Client[]): void {
  for (const { outbox } of group) outbox.length = 0;
  for (let round = 0; round < 2; round++)
    for (const from of group)
      for (const to of group)
        if (from !== to)
          applyUpdate(to.doc, encodeStateAsUpdate(from.doc, encodeStateVector(to.doc)), 'REMOTE');
}

/** Two pages with these blocks, each once with the lower number: what both write at one place stands in that order. */
export async function* inEitherOrder(...blocks: Node[]): AsyncGenerator<[Client, Client]> {
  for (const [one, other] of [
    [1, 2],
    [2, 1],
  ]) {
    const pages: [Client, Client] = [openShared(blocks, [], one), openShared([], [], other)];
    await started();
    synchronize(...pages);
    yield pages;
    closeAll();
  }
}

/** The note without what every client makes up for itself, and without marks that stand on no text. */
export function contentOf({ view }: Client): unknown {
  return JSON.parse(
    JSON.stringify(view.state.doc, function (name, value) {
      return name === 'blockId' || value === null || (name === 'marks' && !this.text) ? undefined : value;
    }),
  );
}

/** Types over a selection. */
export function overwrite({ view }: Client, text: string, from: number, to: number): void {
  view.dispatch(view.state.tr.setSelection(TextSelection.create(view.state.doc, from, to)));
  view.dispatch(view.state.tr.insertText(text));
}
