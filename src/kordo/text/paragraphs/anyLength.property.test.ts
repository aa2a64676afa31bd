/** Long selections are changed in pieces: that comes to the same as if all was changed at once. */
import fc from 'fast-check';
import type { Node } from 'prosemirror-model';
import { EditorState, Selection, TextSelection } from 'prosemirror-state';
import { afterEach, expect, test, vi } from 'vitest';
import type { CommandModule } from '../../base/commands/commandModule';
import { pieces } from '../../base/commands/editInPieces';
import { isList } from '../../base/lists/lists';
import { make, marked, openEditor, p, run } from '../../base/testing/testEditor';
import { replaceCommand } from '../../search/replaceCommands';
import { describeNote } from '../../shell/testing/describeNote';
import { headingCommand } from '../headings/headingCommand';
import { listCommand } from '../lists/listCommand';
import { insertTodoCommand } from '../todo/todoCommands';
import { alignCommand } from './alignCommand';
import { indentCommand } from './indentCommand';
import { lineHeightCommand } from './lineHeightCommand';

vi.setConfig({ testTimeout: 120_000 });
/**
 * The piece length is shared module state that the property below overwrites, so it is put back
 * after each test.
 */
const usual = pieces.length;
afterEach(() => {
  pieces.length = usual;
});

const item = (...content: Node[]) => make('li', content);
const lists = ['ul', 'ol', 'todolist'].flatMap(kind => [
  () => make(kind, [item(p('ab')), item(p('ab'), p('cd')), item(p('ef'))]),
  () => make(kind, [item(p('ab')), make(kind, [item(p('cd')), item(p('ab'))]), item(p('ef'))]),
]);
/**
 * Functions rather than nodes, so that each pick builds its block anew.
 */
const blocks: (() => Node)[] = [
  ...lists,
  () => p('ab'),
  () => p([marked('ab', 'bold'), 'cd']),
  () => p(),
  () => p([make('todo'), 'ab']),
  () => make('h', 'ab', { level: 2 }),
  () => make('blockquote', [p('ab'), p('cd')]),
  () => make('callout', [p('ab'), p('cd')]),
  () => make('codeblock', 'ab\ncd'),
  () => make('table', [make('tr', [make('td', p('ab')), make('td', p('cd'))])]),
  () => make('image', [], { hash: 'x', mime: 'image/png' }),
];

const commands: [name: string, module: CommandModule, value?: unknown][] = [
  ['heading', headingCommand, 'h2'],
  ['heading', headingCommand, 'p'],
  ['insertunorderedlist', listCommand],
  ['insertorderedlist', listCommand],
  ['inserttodolist', listCommand],
  ['indent', indentCommand],
  ['outdent', indentCommand],
  ['justifyright', alignCommand],
  ['lineheight', lineHeightCommand, '2'],
  ['inserttodo', insertTodoCommand],
  ['replace', replaceCommand, { keyword: 'ab', target: 'xaby' }],
  ['replace', replaceCommand, { keyword: 'b', target: '' }],
];

/** Between two lists stands a line. */
const apart = (blocks: Node[]) =>
  blocks.flatMap((block, i) => (i && isList(block) && isList(blocks[i - 1]) ? [p('ab'), block] : [block]));

/** The whole note. Lists side by side may be one, or stay as they are. */
function described({ doc, tr }: EditorState): string {
  // Goes from the last block to the first, so that a join leaves the positions still to come
  // valid. With blocks of size 4 and 10, pos starts at 14 and drops to 4, the boundary between
  // them.
  let pos = doc.content.size;
  for (const [i, block] of [...doc.children.entries()].reverse()) {
    pos -= block.nodeSize;
    // Joins change only tr.doc, while the loop reads the old doc. Its types stay right, since just
    // lists of the same type are joined. The first block has none before it.
    if (i && isList(block) && block.type === doc.child(i - 1).type) tr.join(pos);
  }
  return describeNote(EditorState.create({ doc: tr.doc, selection: tr.selection }));
}

test.each(commands)('%s does the same in pieces', (name, module, value) => {
  const view = openEditor(p());
  // A place is a fraction from 0 to 0.999, as the size of the document is not known until its
  // blocks are picked.
  const place = fc.nat(999).map(part => part / 1000);
  fc.assert(
    fc.property(
      fc.array(fc.constantFrom(...blocks), { minLength: 2, maxLength: 8, size: 'max' }),
      place,
      place,
      fc.integer({ min: 1, max: 4 }),
      (made, a, b, length) => {
        const doc = make('doc', [p('first'), ...apart(made.map(block => block())), p('last')]);
        // The fraction becomes a position, such as 0.5 of a content size of 40 giving 20, and then
        // moves to the nearest place that can hold a selection.
        const near = (part: number) => Selection.near(doc.resolve(Math.floor(part * doc.content.size))).$from;
        const selection = TextSelection.between(near(a), near(b));
        const changed = (size: number) => {
          // The size must be set before the command runs. Both runs then start from the same
          // document and selection, in a new state that keeps the view's plugins.
          pieces.length = size;
          view.updateState(EditorState.create({ doc, selection, plugins: view.state.plugins }));
          run(view, module, name, value);
          // Throws when the command leaves content that the schema does not allow, which a
          // comparison of two equally broken results would not show.
          view.state.doc.check();
          return described(view.state);
        };
        // An infinite length leaves the selection whole, which gives the result to compare with.
        expect(changed(length)).toBe(changed(Number.POSITIVE_INFINITY));
      },
    ),
    { numRuns: 100 },
  );
  view.destroy();
});
