/*
 * Runs the assistant's popover in a real browser page against a test gateway, from the prompt or
 * menu choice to the text that ends up in the note. A test opens a note with the popover, acts
 * through clicks and keys, plays the gateway's messages by hand, and then looks at the store, the
 * requests sent and the document. The view, gateway, React root and analytics list are shared
 * variables that are set anew for each test, so `open` has to come before anything that touches
 * the view.
 */
import type { Node } from 'prosemirror-model';
import type { EditorView } from 'prosemirror-view';
import { act } from 'react';
import { createRoot, type Root } from 'react-dom/client';
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { keepDoubleClicks } from '../../../common/dom/keepDoubleClicks';
import { setEditorInstance } from '../../base/editor/editorInstance';
import { HostNotifier } from '../../base/host/hostNotifier';
import { hideAIPopover, setLocale, setNoteTitle } from '../../base/store/actions';
import { dispatchToStore, editorStore } from '../../base/store/editorStore';
import { block, p, shape } from '../../base/testing/noteView';
import { standingNote } from '../../base/testing/standingNote';
import { aiFeature } from '../aiFeature';
import { aiRequestCommand } from '../commands/writerCommands';
import { openAIPopover } from '../context/aiContext';
import { aiConfig } from '../context/scenarios';
import type { AIWriteRecord } from '../gateway/writeRecords';
import { openAnswerNote } from '../testing/openAnswerNote';
import { scenarioSettings } from '../testing/scenarioSettings';
import { TestGateway } from '../testing/TestGateway';
import AIPlaceholderMenu from './AIPlaceholderMenu';
import { AIPopover } from './AIPopover';

let view: EditorView;
let gateway: TestGateway;
let root: Root;
let reported: string[];

/**
 * Read from the store at each call, so that a retried expectation sees the latest state and not an
 * old snapshot.
 */
const state = () => editorStore.getState().aiPopover;
const until = (status: string) => vi.waitFor(() => expect(state().status).toBe(status));
/**
 * The requests so far, in the order of sending, with the description unpacked into plain fields.
 * It arrives as URL-safe base64, so `-` and `_` are turned back into `+` and `/` for atob. That
 * yields one character per byte, and TextDecoder is needed to join the bytes into UTF-8 text,
 * without which the Chinese example below would come out garbled.
 */
const asked = () =>
  gateway.sent('stream-v2').map(({ body }) => ({
    scenario: body.scenario_name.replace('-with-question', ''),
    ...JSON.parse(
      new TextDecoder().decode(
        Uint8Array.from(atob(body.description.replace(/-/g, '+').replace(/_/g, '/')), c => c.charCodeAt(0)),
      ),
    ),
  }));

/**
 * In the notes given here, `|` marks the ends of the selection, or the cursor where there is one.
 * The view is registered as the editor before the popover is opened and rendered.
 */
async function open(...blocks: Node[]): Promise<void> {
  view = openAnswerNote(blocks, [aiFeature]);
  setEditorInstance({ view, execCommand: () => true } as any);
  const place = document.body.appendChild(document.createElement('div'));
  root = createRoot(place);
  openAIPopover();
  await act(async () => root.render(<AIPopover />));
}

// As the page does.
beforeAll(keepDoubleClicks);
// Put in place before `open` runs, so that the locale and the scenarios are already there at the
// popover's first render.
beforeEach(() => {
  standingNote();
  // Most updates come from real clicks and gateway messages outside `act`, which React would warn
  // of if this were true. The tests wait by polling instead.
  Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: false });
  gateway = new TestGateway();
  reported = [];
  // Keeps messages from reaching a host and notes the analytics among them as "action label", the
  // form in which the first test looks for them.
  vi.spyOn(HostNotifier, 'send').mockImplementation((name, info: any) => {
    if (name === 'analytics') reported.push(`${info.action} ${info.label}`);
    return true;
  });
  Object.assign(window, { VQ: { query: async () => null } });
  dispatchToStore(setLocale('en'));
  dispatchToStore(setNoteTitle(''));
  // Written into the object that aiConfig() returns, which outlives a test. This puts back the
  // fields of scenarioSettings that an earlier test has replaced.
  Object.assign(aiConfig(), scenarioSettings);
});

// The popover is hidden and unmounted before the view is destroyed, so that no mounted component
// is left working with a dead view. Mocks go last.
afterEach(() => {
  dispatchToStore(hideAIPopover());
  root.unmount();
  view.destroy();
  vi.restoreAllMocks();
});

test('a prompt is answered, followed up and taken into the note', async () => {
  await open(p('start|'));
  // An answer that the app has asked for before.
  view.AIHelper?.aiWriteRecordList.push({ originMessageText: 'old' } as AIWriteRecord);
  await userEvent.type(page.getByRole('textbox'), 'Tell me{Enter}');
  await until('writing');
  await gateway.send('CONTENT', { text: 'One **thing**' });
  await gateway.send('AI_GENERATE_QUESTION', { text: 'And then?' });
  await gateway.send('DONE');
  await until('complete');
  await page.getByRole('button', { name: 'And then?' }).click();
  await gateway.say('Another');
  // Two answers make two pages; the old record pushed above isn't counted as one.
  await vi.waitFor(() => expect(state()).toMatchObject({ status: 'complete', currPage: 2 }));
  // The follow-up takes the first answer along as `context`, in its Markdown source and not as the
  // text shown.
  expect(asked()).toEqual([
    { scenario: 'free', input: 'Tell me' },
    { scenario: 'follow-up', input: 'And then?', context: 'One **thing**' },
  ]);
  // Back on page 1, so Save has to take the answer in view and not the latest one.
  await page.getByRole('button', { name: 'Previous' }).click();
  await page.getByRole('button', { name: 'Save' }).click();
  expect(shape(view).replaceAll('|', '')).toBe('p(start) p(One thing)');
  expect(state().show).toBe(false);
  expect(reported).toContain('help_me_write click_ask_normal');
  expect(reported).toContain('result_panel click_save');
});

// The first Enter only chooses the scenario and the second sends it with nothing typed, so the
// input must come from the scenario's own example. Waiting for the name in between keeps the
// second Enter from arriving too early.
test('who has chosen a scenario by a key sends its example by the next one', async () => {
  dispatchToStore(setLocale('zh_CN'));
  await open(p('|'));
  await userEvent.keyboard('{ArrowDown}{Enter}');
  await vi.waitFor(() => expect(state().scenarioName).toBe('outline'));
  await userEvent.keyboard('{Enter}');
  await until('writing');
  expect(asked()).toMatchObject([{ scenario: 'outline', input: expect.stringContaining('大纲') }]);
});

test('a selection is reworked, adjusted by keyboard, and replaced', async () => {
  await open(p('some |long| text'));
  await page.getByRole('menuitem', { name: 'Make shorter' }).click();
  await gateway.say('brief');
  await until('complete');
  // The toolbar's button leaves the answer to be taken.
  openAIPopover();
  await page.getByRole('button', { name: 'Adjust' }).click();
  expect(page.getByRole('menuitem').all()).toHaveLength(2);
  // By the rules of moveSelection, the first ArrowDown selects entry 0, the second entry 1, and
  // ArrowRight the first option below that. Enter then sends the scenario with the option's field,
  // `tone: 'kind'`.
  await userEvent.keyboard('{ArrowDown}{ArrowDown}{ArrowRight}{Enter}');
  await gateway.say('kindly brief');
  await vi.waitFor(() => expect(state()).toMatchObject({ status: 'complete', currPage: 2 }));
  // The adjustment works on the answer, 'brief', and not on the selected word, 'long'. The
  // replacement still goes where that word stood.
  expect(asked()).toEqual([
    { scenario: 'shorten', input: 'long' },
    { scenario: 'tone', input: 'brief', tone: 'kind' },
  ]);
  await page.getByRole('button', { name: 'Replace content' }).click();
  expect(shape(view)).toBe('p(some |kindly brief| text)');
});

// The middle paragraph has 25,000 characters. The first case picks an option of the second entry
// and its answer replaces all three paragraphs. The second picks the first entry, which reads only
// a part, so the same button must leave the text standing and put the answer below it.
test.each([
  ['takes the place of a long text', '{ArrowDown}{ArrowDown}{ArrowRight}{Enter}', ['brief']],
  ['stands below one that was read in part', '{ArrowDown}{Enter}', ['first', 'long ', 'last', 'brief']],
])('an answer %s', async (_, keys, expected) => {
  await open(p('|first'), p('long '.repeat(5000)), p('last|'));
  await userEvent.keyboard(keys);
  await gateway.say('brief');
  await page.getByRole('button', { name: 'Replace content' }).click();
  // Five characters of each paragraph are enough to tell them apart and keep a failure message
  // short.
  expect(view.state.doc.children.map(({ textContent }) => textContent.slice(0, 5))).toEqual(expected);
});

test('a task whose line is reworked keeps its box', async () => {
  await open(p('|', block('todo'), 'long|'));
  await page.getByRole('menuitem', { name: 'Make shorter' }).click();
  await gateway.say('brief');
  await page.getByRole('button', { name: 'Replace content' }).click();
  expect(shape(view)).toBe('p(todo|brief|)');
});

test.each(['while the answer comes', 'before it is adjusted'])(
  'what another writes in the selection %s stays behind that',
  async time => {
    await open(p('some |long words| here'));
    // Position 11 lies between 'long ' and 'words', inside the selection: the paragraph's text
    // starts at 1, and 'some long ' takes ten characters. Replacing must remove the two selected
    // words but keep 'and wise', which ends up behind the answer.
    const write = () => view.dispatch(view.state.tr.insertText('and wise ', 11));
    await page.getByRole('menuitem', { name: 'Make shorter' }).click();
    await until('writing');
    if (time === 'while the answer comes') write();
    await gateway.say('brief');
    await until('complete');
    // In this case the first answer is complete before the other text arrives, so the selection
    // has to be followed through a second request as well.
    if (time === 'before it is adjusted') {
      write();
      await page.getByRole('button', { name: 'Adjust' }).click();
      await userEvent.keyboard('{ArrowDown}{Enter}');
      await gateway.say('brief');
      await vi.waitFor(() => expect(state()).toMatchObject({ status: 'complete', currPage: 2 }));
    }
    await page.getByRole('button', { name: 'Replace content' }).click();
    expect(shape(view)).toBe('p(some |brief| and wise here)');
  },
);

test('continuing an answer joins it to the one before, regenerating starts a page of its own', async () => {
  await open(p('|'));
  await userEvent.type(page.getByRole('textbox'), 'Go{Enter}');
  await gateway.say('first');
  await until('complete');
  await page.getByRole('button', { name: 'Continue' }).click();
  await gateway.say('second');
  await vi.waitFor(() => expect(state()).toMatchObject({ status: 'complete', currPage: 2 }));
  // Page 2 continues page 1, so its panel shows both parts.
  expect(document.querySelector('[role=dialog]')?.textContent).toContain('first');
  await page.getByRole('button', { name: 'Again' }).click();
  await gateway.say('anew');
  await vi.waitFor(() => expect(state()).toMatchObject({ status: 'complete', currPage: 3 }));
  // Continuing repeats the prompt and says after which text to go on. Regenerating from that page
  // sends the plain prompt again, without `continueAfter`.
  expect(asked()).toEqual([
    { scenario: 'free', input: 'Go' },
    { scenario: 'free', input: 'Go', continueAfter: 'first' },
    { scenario: 'free', input: 'Go' },
  ]);
});

test('an answer or a half-written question that is open when the note goes isn’t in the next note’s panel', async () => {
  await open(p('|'));
  // The second round is the real check: the list must hold just the new answer, and the input must
  // be 'Go' without the half question typed in the first round.
  for (const answer of ['first note', 'second note']) {
    await userEvent.type(page.getByRole('textbox'), 'Go{Enter}');
    await gateway.say(answer);
    await until('complete');
    expect(state().aiWriteRecordList).toMatchObject([{ originMessageText: answer }]);
    expect(asked().at(-1)?.input).toBe('Go');
    await userEvent.type(page.getByRole('textbox'), 'And half a ques');
    // Another standing note takes the place of the current one, and the panel has to close by
    // itself.
    standingNote();
    await vi.waitFor(() => expect(page.getByRole('dialog').all()).toHaveLength(0));
    openAIPopover();
  }
});

// The endings are functions because `gateway` is set only in beforeEach, after this table has been
// built.
test.each([
  ['a refusal', (): Promise<void> => gateway.send('CONTENT', {}, 6403)],
  ['a failure', (): Promise<void> => gateway.send('CONTENT', {}, 1004)],
  ['an empty answer', (): Promise<void> => gateway.say('')],
  ['stopping', (): Promise<void> => page.getByRole('button', { name: 'Stop' }).click()],
])('after %s the prompt is there again', async (_, end) => {
  await open(p('|'));
  // Opened with a scenario and an option, to see that both outlast a failed request: the two
  // requests compared below must be equal.
  openAIPopover(undefined, undefined, 'tone', { tone: 'kind' });
  await userEvent.type(page.getByRole('textbox'), 'My prompt{Enter}');
  await until('writing');
  await end();
  // Without an answer there is no page to show, so the panel returns to its start and keeps no
  // record.
  await until('initial');
  await expect.element(page.getByRole('textbox')).toHaveValue('My prompt');
  expect(state().aiWriteRecordList).toEqual([]);
  await userEvent.keyboard('{Enter}');
  await gateway.say('answer');
  await until('complete');
  const request = { scenario: 'tone', input: 'My prompt', tone: 'kind' };
  expect(asked()).toEqual([request, request]);
  // Nobody has written anything to have another answer.
  await page.getByRole('button', { name: 'Again' }).click();
  await page.getByRole('button', { name: 'Stop' }).click();
  await expect.element(page.getByRole('textbox')).toHaveValue('');
});

test('a prompt that can’t be sent is there again, and so is a question that gets no answer', async () => {
  await open(p('|'));
  const field = page.getByRole('textbox');
  // With the browser reported as offline, Enter must leave the prompt in the field. Once the mock
  // is lifted, Enter alone sends it.
  const network = vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(false);
  await userEvent.type(field, 'My prompt{Enter}');
  await expect.element(field).toHaveValue('My prompt');
  network.mockRestore();
  await userEvent.keyboard('{Enter}');
  await gateway.say('answer');
  await until('complete');
  await userEvent.type(field, 'And then?{Enter}');
  await until('writing');
  await gateway.send('CONTENT', {}, 1004);
  // The first answer is still there, so a failed follow-up returns to 'complete' and not to
  // 'initial'.
  await until('complete');
  await expect.element(field).toHaveValue('And then?');
});

test('a prompt waits for an answer that the app has asked for', async () => {
  await open(p('|'));
  const value = { description: {} };
  // Asks as the app does, for an answer that grows in the note itself. The command returns true if
  // it takes the request and false while it can't.
  const ask = () =>
    aiRequestCommand.execCommand!({ value, view, state: view.state, dispatch: view.dispatch } as any);
  expect(ask()).toBe(true);
  await gateway.send('CONTENT', { text: 'the app’s ' });
  const field = page.getByRole('textbox');
  // The app's answer is still growing, so Enter must neither send the prompt nor lose it. It is
  // sent by the next Enter, after `growsInNote` has turned false.
  await userEvent.type(field, 'My prompt{Enter}');
  await gateway.say('answer');
  await vi.waitFor(() => expect(view.AIHelper?.growsInNote).toBe(false));
  expect(view.state.doc.textContent).toBe('the app’s answer');
  await expect.element(field).toHaveValue('My prompt');
  // The panel hears of its own answer, and the app's next question waits for that.
  await userEvent.type(field, '{Enter}');
  await gateway.say('Mine');
  await until('complete');
  expect(ask()).toBe(false);
});

test('a half-written prompt outlasts a press on the note, until it is cancelled', async () => {
  await open(p('|'));
  const field = page.getByRole('textbox', { name: /./ });
  // Waits for the panel to close before opening it again; otherwise the old one could pass for the
  // new.
  const again = async () => {
    await vi.waitFor(() => expect(state().show).toBe(false));
    openAIPopover();
    await expect.element(field).toHaveFocus();
  };
  await userEvent.type(field, 'Half a prompt');
  // A press on the note closes the panel and keeps the draft, whereas Escape closes it and throws
  // the draft away.
  view.dom.dispatchEvent(new MouseEvent('mousedown', { bubbles: true }));
  await again();
  await expect.element(field).toHaveValue('Half a prompt');
  await userEvent.keyboard('{Escape}');
  await again();
  await expect.element(field).toHaveValue('');
});

test('a prompt can be improved, and the old one taken back', async () => {
  await open(p('|'));
  await userEvent.type(page.getByRole('textbox'), 'plants');
  await page.getByRole('button', { name: 'Reprompt' }).click();
  // Leaves while the improvement is awaited. The prompt must still be there on return, since
  // 'plants' isn't typed a second time, and the improvement can be asked for anew.
  await userEvent.keyboard('{Escape}');
  await vi.waitFor(() => expect(state().show).toBe(false));
  openAIPopover();
  await page.getByRole('button', { name: 'Reprompt' }).click();
  await gateway.say('plants for a dry garden');
  await expect.element(page.getByRole('textbox')).toHaveValue('plants for a dry garden');
  await page.getByRole('button', { name: 'Before' }).click();
  await expect.element(page.getByRole('textbox')).toHaveValue('plants');
  // An improved prompt is no answer and gets no page.
  expect(state().aiWriteRecordList).toEqual([]);
});

// Each row gives whether the note can be edited, how often the clipboard is written, and the note
// afterwards. The finished answer goes into an editable note and otherwise to the clipboard.
test.each([
  [true, 0, 'p(a) p(answer)'],
  [false, 1, 'p(a)'],
])(
  'leaving with an answer asks first, and keeps that, also while the next is awaited; editable: %s',
  async (editable, copies, note) => {
    const copy = vi.spyOn(navigator.clipboard, 'write').mockResolvedValue();
    await open(p('a|'));
    await userEvent.type(page.getByRole('textbox'), 'Go{Enter}');
    await gateway.say('answer');
    await until('complete');
    await userEvent.type(page.getByRole('textbox'), 'And then?{Enter}');
    // Page 2 is still being written, so what must be kept is the answer on page 1.
    await vi.waitFor(() => expect(state()).toMatchObject({ status: 'writing', currPage: 2 }));
    // Changed only now, because the prompts before it are sent from an editable note.
    view.setProps({ editable: () => editable });
    await page
      .getByRole('button', { name: 'Close' })
      .nth(editable ? 0 : 1)
      .dblClick();
    await page.getByRole('alertdialog').getByRole('button', { name: 'Sure' }).click();
    await vi.waitFor(() => expect(state().show).toBe(false));
    expect(copy).toHaveBeenCalledTimes(copies);
    expect(shape(view).replaceAll('|', '')).toBe(note);
  },
);

// The menu is placed at the window's lower edge and its one entry has nine options, so a submenu
// that simply hung down from it would end below the window.
test('in a low window, too, all choices of an empty note’s scenarios are in sight', async () => {
  await open(p('|'));
  const options = Array.from({ length: 9 }, (_, i) => ({ text: '', 'en-text': `Language ${i}` }));
  const translate = { type: 2, text: '', 'en-text': 'Translate', options };
  const placeholderMore = [{ text: '', 'en-text': 'Edit', scenarios: ['translate'] }];
  Object.assign(aiConfig(), { scenario: { translate }, placeholderMore });
  const style = { top: innerHeight, left: 0 };
  // Rendered into the same root, it replaces the popover and is unmounted by afterEach.
  root.render(<AIPlaceholderMenu view={view} menuName="placeholderMore" style={style} onClose={() => {}} />);
  await page.getByRole('menuitem', { name: 'Translate' }).hover();
  const choices = page.getByRole('menu').nth(1);
  await expect.element(choices).toBeVisible();
  expect(choices.element().getBoundingClientRect().bottom).toBeLessThanOrEqual(innerHeight);
});
