/*
 * Plays random rows of searches, steps, edits and replacements on a small note and compares each
 * result with the same change made to its plain text. The marked match is read back from the
 * plugin's decorations, so the marks are tested along with the text. After each press one rule
 * must hold: a match is marked exactly when the term occurs in the note.
 */
import fc from 'fast-check';
import { history, undo } from 'prosemirror-history';
import { TextSelection } from 'prosemirror-state';
import { expect, test } from 'vitest';
import { setEditorInstance } from '../../base/editor/editorInstance';
import { pluginKeys } from '../../base/editor/pluginKeys';
import { block, openNote, p, schema } from '../../base/testing/noteView';
import { closeSearch, replaceAll, replaceCurrent, search, step } from './searchAndReplace';
import { searchHighlightPlugin } from './searchHighlightPlugin';

const bold = (text: string) => schema.text(text, [schema.marks.bold.create()]);
const link = (text: string) => schema.text(text, [schema.marks.link.create({ href: 'http://a.test' })]);
/**
 * Each press is an action, a text and a number for a place. `replace` stands twice to come up more
 * often, and the empty text covers both an empty search and a replacement that deletes.
 */
const presses = fc.array(
  fc.tuple(
    fc.constantFrom('search', 'next', 'previous', 'replace', 'replace', 'all', 'write', 'caret', 'undo'),
    fc.constantFrom('a', 'ab', 'B', 'x', 'bab', ''),
    fc.nat(40),
  ),
  { maxLength: 14, size: 'max' },
);

test('only the match that is shown is replaced, and by "all" each one, in whatever order one goes', () =>
  fc.assert(
    fc.property(presses, row => {
      // The blocks differ on purpose: a match can cross the edge of bold text or a link, lie
      // deeper in a list, or stand in code after a line break.
      const view = openNote(
        [],
        [
          p('ab a', bold('ab'), 'ba'),
          block('ul', block('li', p('bab'))),
          block('codeblock', 'a\nab'),
          p('x', link('xa'), 'x'),
        ],
        [history(), searchHighlightPlugin()],
      );
      setEditorInstance({ view } as never);
      // The bar between blocks occurs in no term, so a match in this string cannot run across two
      // blocks.
      const all = () => view.state.doc.textBetween(0, view.state.doc.content.size, '|');
      const current = () => {
        const [found] = pluginKeys.searchHighlight
          .getState(view.state)!
          .find(undefined, undefined, ({ focus }) => focus);
        if (!found) return;
        // Code blocks are decorated as a whole, with the match as offsets in their text. For a
        // block at 20 and an offset of 1, the match starts at 20 + 1 + 1 = 22.
        const { type, from, to } = found.spec;
        return type === 'block'
          ? { from: found.from + 1 + from, to: found.from + 1 + to }
          : { from: found.from, to: found.to };
      };
      let term = 'a';
      search(term, false);
      for (const [what, text, at] of row) {
        const { doc, tr } = view.state;
        const before = all();
        const place = current();
        // The remainder keeps the number inside the note, and `near` turns it into a place where
        // text can stand.
        const pos = TextSelection.near(doc.resolve(at % doc.content.size)).from;
        if (what === 'search') {
          term = text;
          search(text, false);
        } else if (what === 'next') step(1);
        else if (what === 'previous') step(-1);
        else if (what === 'write') view.dispatch(tr.insertText(text, pos));
        else if (what === 'caret') view.dispatch(tr.setSelection(TextSelection.create(doc, pos)));
        else if (what === 'undo') undo(view.state, view.dispatch);
        else if (what === 'replace') {
          replaceCurrent(text);
          // The expected text is what stood before the match, the new text, and the rest without
          // as many characters as the match had. Without a marked match nothing may change.
          const head = place && doc.textBetween(0, place.from, '|');
          const expected = place
            ? head + text + doc.textBetween(place.from, doc.content.size, '|').slice(place.to - place.from)
            : before;
          expect(all()).toBe(expected);
          // It looks like what it replaces.
          const marksIn = (of: typeof doc) => of.nodeAt(place!.from)?.marks;
          // An empty replacement leaves no text whose marks could be compared.
          if (place && text) expect(marksIn(view.state.doc)).toEqual(marksIn(doc));
        } else {
          replaceAll(text);
          // The search ignores case, hence the `i`. An empty term would match between all letters
          // here, but must replace nothing.
          expect(all()).toBe(term ? before.replace(new RegExp(term, 'gi'), text) : before);
        }
        // Throws if the note no longer fits its schema.
        view.state.doc.check();
        if (['search', 'next', 'previous', 'caret'].includes(what)) expect(all()).toBe(before);
        const shown = current();
        const found = shown && view.state.doc.textBetween(shown.from, shown.to);
        expect(found?.toLowerCase()).toBe(
          term && all().toLowerCase().includes(term.toLowerCase()) ? term.toLowerCase() : undefined,
        );
      }
      // Read before closing, which takes the marks away. The match must then be the selection.
      const last = current();
      closeSearch();
      if (last) expect(view.state.selection).toMatchObject(last);
    }),
    { numRuns: 40 },
  ));
