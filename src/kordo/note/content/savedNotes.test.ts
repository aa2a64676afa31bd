/*
 * Plays random rows of actions on a real editor page and compares what the host was told and has
 * read with a small model of the note. The model holds three descriptions, `written`, `known` and
 * `saved`, and two flags for notices that are due or needless. Edits go through `change`, which
 * updates the model from the editor's document, while the page event handler plays the host and
 * reads the note when told. After a step, no needless notice may have come, and closing a note
 * must leave the host with its last form.
 */
import fc from 'fast-check';
import { redo, undo } from 'prosemirror-history';
import type { Node } from 'prosemirror-model';
import { EditorState } from 'prosemirror-state';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { platform } from '../../base/config/platform';
import { getEditorInstance } from '../../base/editor/editorInstance';
import { noteLives } from '../../base/editor/noteLives';
import { describeNote } from '../../shell/testing/describeNote';
import { endPage, silenceConsole, startPage, vq } from '../../shell/testing/startPage';

beforeAll(() => {
  silenceConsole();
  startPage('web');
});
afterAll(endPage);

/**
 * Names that stand here twice are drawn twice as often.
 */
const names = [
  ...['write', 'write', 'bold', 'beside', 'select', 'undo', 'redo', 'look', 'save', 'save', 'reset'],
  ...['asked', 'asked', 'wait', 'wait', 'dark', 'hide', 'replace', 'edit', 'lock', 'next', 'cleanup'],
];
/**
 * The number beside a name picks a place, a length or, by being odd or even, a variant. Without
 * the size, fast-check would keep to rows much shorter than 30.
 */
const steps = fc.array(fc.tuple(fc.constantFrom(...names), fc.nat(99)), { maxLength: 30, size: 'max' });

/** What the host saves when it is told of a change, or asks whether there is one. */
test.each(['web', 'win', 'mac', 'ios', 'android'])(
  'whatever one writes, the host of %s has heard of, and reads it whole',
  client => {
    platform.init(client);
    // Notices wait on timers, so the test moves the clock itself; what isn't listed here stays
    // real.
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'performance', 'Date'] });
    fc.assert(
      fc.property(steps, row => {
        // Asked anew at each use, because a new setup brings another editor.
        const view = () => getEditorInstance()!.view;
        const describe = (doc: Node) => describeNote(EditorState.create({ doc }));
        // The description is of a fresh state, with the caret at the start, so a moved selection
        // makes no difference. With no editor the answer is empty and the result undefined.
        const read = (options?: object) => {
          const answer = vq().queryCommandValue('content', options) as string;
          const { success, value } = JSON.parse(answer || '{}');
          if (!success) return undefined;
          return describe(getEditorInstance()!.generateNoteDoc(value));
        };
        let count = 0;
        /** What was written, what the host has read since it was told last, and what counts as saved. */
        let [written, known, saved] = ['', '', ''];
        let isUnheard = false;
        /** The host was told though nothing has changed. */
        let isDisturbed = false;
        // A run that failed may have left a note open. It is closed before the new handler is set,
        // so its last notice doesn't count in this run.
        vq().cleanup();
        // The flag is cleared before the read, because reading can bring in what was written
        // beside the text, which makes a further notice due.
        (globalThis as any).noteEditor.handlePageEvent = (name: string) => {
          if (name !== 'contentChanged') return;
          isDisturbed ||= !isUnheard;
          isUnheard = false;
          known = read({ resetChangesState: false })!;
        };
        const open = () => {
          const line = `note ${++count}`;
          // Setting up a note also closes the one before, so the host must know that one's last
          // form by the next line. For the first note both are still empty.
          vq().setup({ guid: line, title: 'T', vqml: `<vq-note><div>${line}</div></vq-note>` } as any);
          expect(known).toBe(written);
          written = known = saved = `p(|${line})`;
          expect(read({ resetChangesState: false })).toBe(written);
          isUnheard = false;
        };
        /** Runs what may change the note. */
        const change = (run: () => unknown) => {
          // ProseMirror documents are immutable, so another object means an edit, and the same
          // object means that no notice is due.
          const { doc } = view().state;
          run();
          if (view().state.doc !== doc) isUnheard = true;
          written = describe(view().state.doc);
        };
        const writeAt = (at: number) =>
          change(() => {
            const { state } = view();
            // Gathers the caret places of the text blocks. A first paragraph "note 1" has six
            // letters and gives places 1 to 7; with `at` 9, 9 % 7 = 2 picks place 3.
            const places: number[] = [];
            state.doc.descendants((node, pos) => {
              for (let i = 0; node.isTextblock && i <= node.content.size; i++) places.push(pos + 1 + i);
            });
            view().dispatch(state.tr.insertText(`${++count}`, places[at % places.length]));
          });
        // With `reset` true the question itself makes the present form count as saved.
        const hasChanges = (reset: boolean) =>
          JSON.parse(vq().queryCommandValue('changes', { reset }) as string).contentChanged;
        const isWritable = () => noteLives.current.access.canWrite;
        /** What one writes beside the text comes into the note when that is read, or may no longer be written in. */
        const writeBeside = () => {
          // Writes once, however often it is asked to.
          let isNew = true;
          const write = () => {
            if (isNew) writeAt(0);
            isNew = false;
          };
          // `close` calls `untie` through a function, as the constant has no value until `open`
          // has returned.
          const untie = noteLives.current.edits.open({ write, close: () => untie() });
        };
        open();
        for (const [what, at] of row) {
          const isOdd = at % 2 > 0;
          if (what === 'write' && isWritable()) writeAt(at);
          else if (what === 'bold' && isWritable())
            change(() => {
              // Marks from place 1 to 4 up to 5. Where that text is bold already, no step is made
              // and the document stays the same object.
              const { tr, schema } = view().state;
              view().dispatch(tr.addMark(1 + (at % 4), 5, schema.marks.bold.create()));
            });
          else if (what === 'beside' && isWritable()) writeBeside();
          else if (what === 'select') vq().execCommand('selection', { anchor: 1, head: 1 + (at % 4) });
          else if (what === 'undo') change(() => undo(view().state, view().dispatch));
          else if (what === 'redo') change(() => redo(view().state, view().dispatch));
          else if (what === 'dark') change(() => vq().execCommand('darkmode', isOdd));
          else if (what === 'lock') change(() => vq().execCommand('active', isOdd));
          else if (what === 'look') expect(read({ resetChangesState: false })).toBe(written);
          else if (what === 'save') {
            // The read runs before `written` is evaluated, so text that the read itself brings in
            // is part of both sides.
            expect(read()).toBe(written);
            known = written;
            isUnheard = false;
            // On this client a plain read also counts as saving; on the others only a reset does.
            if (client === 'win') saved = written;
          } else if (what === 'reset') {
            // A reset for comments alone must leave the note's own state as it was.
            vq().execCommand('changes', { action: 'reset', involved: isOdd ? ['content'] : ['comment'] });
            if (isOdd) saved = written;
            expect(hasChanges(false)).toBe(written !== saved);
          } else if (what === 'asked') {
            // Forms are compared, not edits: a letter written and then undone gives the saved form
            // again, and the answer must be no.
            expect(hasChanges(isOdd)).toBe(written !== saved);
            if (isOdd) saved = written;
            expect(hasChanges(false)).toBe(written !== saved);
          } else if (what === 'wait') {
            // After 600 ms a waiting notice must have gone out.
            vi.advanceTimersByTime(600);
            expect([isUnheard, known]).toEqual([false, written]);
          } else if (what === 'hide') {
            // A page that gets hidden must tell the host at once, without the clock moving.
            const hidden = vi.spyOn(document, 'hidden', 'get').mockReturnValue(true);
            document.dispatchEvent(new Event('visibilitychange'));
            hidden.mockRestore();
            expect(known).toBe(written);
          } else if (what === 'replace' || what === 'edit') {
            const content = `<vq-note><div>from the host ${++count}</div><div>${at}</div></vq-note>`;
            change(() => vq().execCommand('content', { content, allowUndo: what === 'edit', active: true }));
            expect(written).toBe(`p(|from the host ${count}) p(${at})`);
            // An undoable replacement is an edit the host has yet to hear of; the other kind comes
            // from the host and counts as known and saved.
            if (what === 'edit') continue;
            known = saved = written;
            isUnheard = false;
          } else if (what === 'next') open();
          else if (what === 'cleanup') {
            vq().cleanup();
            expect([known, read()]).toEqual([written, undefined]);
            open();
          }
          // The flag is never cleared within a row, so a needless notice in a skipped check still
          // fails at a later one.
          expect(isDisturbed).toBe(false);
        }
        vq().cleanup();
        expect(known).toBe(written);
      }),
      { numRuns: 30 },
    );
    vi.useRealTimers();
  },
);
