/*
 * Plays random series of edits, comments, saves and reopenings on one shared note, and checks that
 * what was written here survives each reopening. The page is driven through its commands and its
 * editor view, while a second Yjs document stands for another device. Each opening hands the page
 * the last saved state together with that document. Lines from the other device start with a word
 * of their own, so that they can be left out when the states before and after are compared.
 */
import fc from 'fast-check';
import { EditorState, TextSelection } from 'prosemirror-state';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { applyUpdate, Doc, encodeStateAsUpdate, XmlElement, XmlText } from 'yjs';
import { getEditorInstance } from '../base/editor/editorInstance';
import { base64ToBytes, bytesToBase64 } from '../base/text/base64';
import { describeNote } from '../shell/testing/describeNote';
import { endPage, silenceConsole, startPage, vq } from '../shell/testing/startPage';
import { bindingOf } from './comments/rangePositions';

beforeAll(() => {
  silenceConsole();
  // The service is out of reach.
  vi.stubGlobal('WebSocket', class extends EventTarget {});
  startPage('web');
});
afterAll(() => {
  endPage();
  vi.unstubAllGlobals();
});

const names = [
  ...['write', 'write', 'overwrite', 'split', 'bold', 'list', 'undo', 'comment', 'resolve'],
  ...['save', 'other', 'heard', 'again', 'again'],
];
/**
 * The size lifts fast-check's leaning to short arrays, so that rows can really reach 25 steps. The
 * number picks a place or a thread, modulo how many there are.
 */
const steps = fc.array(fc.tuple(fc.constantFrom(...names), fc.nat(99)), { maxLength: 25, size: 'max' });
const exec = (name: string, value?: unknown) => vq().execCommand(name, value);
const ask = (name: string, value?: unknown) => JSON.parse(vq().queryCommandValue(name, value) as string);

test(
  'a shared note that is written in offline is as it was saved, however often the page is opened anew',
  { timeout: 120_000 },
  () =>
    fc.assert(
      fc.asyncProperty(steps, async row => {
        const view = () => getEditorInstance()!.view;
        const threads = () =>
          ask('getThreadList', { type: ['undeleted'] }).undeleted.map(({ guid, status, comments }: any) => [
            guid,
            status,
            comments.map(({ text }: any) => text),
          ]);
        /** What was written here. */
        const own = () => [
          ...view()
            .state.doc.children.filter(({ textContent }) => !textContent.startsWith('other'))
            .map(block =>
              describeNote(EditorState.create({ doc: view().state.doc.type.create(null, block) })),
            ),
          threads(),
        ];

        let count = 0;
        let kept: { yDoc?: string; commentYDoc?: string } = {};
        /** What another device has, which hears of this one only now and then. */
        const other = new Doc({ gc: false });
        const elsewhere: string[] = [];
        const writeElsewhere = () => {
          const line = new XmlElement('p');
          elsewhere.push(`other ${++count}`);
          line.insert(0, [new XmlText(elsewhere.at(-1))]);
          other.getXmlFragment('prosemirror').insert(0, [line]);
        };
        const open = async () => {
          vq().setup({ guid: 'g', title: 'T', vqml: '', realtime: {} } as any);
          expect(vq().queryCommandValue('content')).toBe('');
          exec('rtecontent', {
            yDocRemoteBase64: bytesToBase64(encodeStateAsUpdate(other)),
            yDocLocalBase64: kept.yDoc,
            commentYDocBase64: kept.commentYDoc,
          });
          // A note without text would wait here until the time is up, so the other device must
          // have written a line before the first opening.
          await vi.waitUntil(() => bindingOf(view().state) && view().state.doc.textContent, 10_000);
          expect(view().state.doc.children.map(({ textContent }) => textContent)).toEqual(
            expect.arrayContaining(elsewhere),
          );
          // Merging the two states on opening must not count as a change that the host has to
          // save.
          expect(ask('changes')).toEqual({ contentChanged: false, commentChanged: false });
        };
        const save = () => {
          const { success, yDoc, commentYDoc } = ask('content');
          expect(success).toBe(true);
          // Both are replaced together, so that threads and the text they belong to are of the
          // same moment.
          kept = { yDoc, commentYDoc };
        };
        const select = (at: number, length = 0) => {
          const places: number[] = [];
          const { doc, tr } = view().state;
          doc.descendants((node, pos) => {
            if (!node.isTextblock || node.textContent.startsWith('other')) return;
            // With 'first line' alone, 10 long, a length of 3 can start at offsets 0 to 7; for 99
            // the pick is 99 % 8, offset 3.
            for (let i = 0; i + length <= node.content.size; i++) places.push(pos + 1 + i);
          });
          if (!places.length) return false;
          const from = places[at % places.length];
          view().dispatch(tr.setSelection(TextSelection.create(doc, from, from + length)));
          return true;
        };
        const write = (text: string) => view().dispatch(view().state.tr.insertText(text));

        writeElsewhere();
        await open();
        const { schema, tr } = view().state;
        view().dispatch(tr.insert(0, schema.nodes.p.create(null, schema.text('first line'))));
        // Each block is described in a fresh state, whose cursor is at the start; hence the bar,
        // wherever the real selection is.
        expect(own()).toEqual(['p(|first line)', []]);
        for (const [what, at] of row) {
          // Where select finds no room, the step falls through the other names, none of which
          // match, and does nothing.
          if (what === 'write' && select(at)) write(`${++count}`);
          else if (what === 'overwrite' && select(at, 3)) write(`${++count}`);
          else if (what === 'split' && select(at))
            view().dispatch(view().state.tr.split(view().state.selection.from));
          else if (what === 'bold' && select(at, 3)) exec('bold');
          else if (what === 'list' && select(at)) exec('insertunorderedlist');
          else if (what === 'undo') exec('undo');
          else if (what === 'comment' && select(at, 2)) {
            expect(exec('addThread', { ...ask('ySelection'), text: `${++count}` })).toBe('true');
            // The host saves what it is told of, and asks once.
            for (const isNew of [true, false])
              expect(ask('changes')).toEqual({ contentChanged: isNew, commentChanged: isNew });
          } else if (what === 'resolve' && threads().length)
            exec('resolveThread', { threadId: threads()[at % threads().length][0] });
          else if (what === 'save') save();
          else if (what === 'other') writeElsewhere();
          else if (what === 'heard') {
            // The other device learns only what was saved; the update is merged with the lines
            // written there.
            save();
            applyUpdate(other, base64ToBytes(kept.yDoc!));
          } else if (what === 'again') {
            // Must be read before the page is set up again, since it comes from the live view.
            // Lines that arrive from elsewhere on opening don't disturb the comparison.
            const before = own();
            save();
            await open();
            expect(own()).toEqual(before);
          }
        }
      }),
      { numRuns: 12 },
    ),
);
