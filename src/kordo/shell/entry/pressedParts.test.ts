/** Whatever is opened or begun by the pointer is gone from the page when it has ended, in whichever way. */

import { TextSelection } from 'prosemirror-state';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { leaveByKeyAndPress, leftBehind, watchPage } from '../../../common/testing/watchPage';
import { openAIPopover } from '../../ai/context/aiContext';
import { scenarioSettings } from '../../ai/testing/scenarioSettings';
import { getEditorInstance } from '../../base/editor/editorInstance';
import { updateAIPopover } from '../../base/store/actions';
import { dispatchToStore } from '../../base/store/editorStore';
import { VisibilityObserver } from '../../base/views/VisibilityObserver';
import { allOtherParts, tableOfAllCells } from '../testing/everyPart';
import { endPage, silenceConsole, startPage, vq } from '../testing/startPage';

const held = watchPage();

const drawing = `data:image/svg+xml,${encodeURIComponent('<svg xmlns="http://www.w3.org/2000/svg" width="400" height="100"/>')}`;
const picture = { url: drawing, mime: 'image/svg+xml', state: 'loaded', metaexist: true };
const aiConfig = {
  ...scenarioSettings,
  clientEnabled: true,
  helpMeReadEnabled: true,
  helpMeWriteEnabled: true,
  placeholderV2: [{ scenarioName: 'outline' }, { scenarioName: 'shorten' }, { scenarioName: 'tone' }],
  placeholderMore: [{ 'en-text': 'More', scenarios: ['outline', 'tone'] }],
};

const view = () => getEditorInstance()!.view;
/** What a press opens a moment later is drawn by then. */
const turn = () => new Promise(resolve => setTimeout(() => setTimeout(resolve)));

beforeAll(async () => {
  silenceConsole();
  vi.spyOn(window, 'open').mockReturnValue(null);
  vi.spyOn(window, 'fetch').mockImplementation(async () =>
    Response.json({ status: { code: 8200 }, data: {} }),
  );
  await page.viewport(1300, 4000);
  // Fetched on first use, they would come after the next press.
  await Promise.all([import('../../ai/popover/AIPopover'), import('../../ai/popover/AIPlaceholderMenu')]);
  startPage('web', { aiConfig });
  // Also what is out of sight is drawn.
  VisibilityObserver.showAll();
  const { dispatchTransaction } = view().props;
  // The note stays as it is: all of it is there to the end.
  view().setProps({
    dispatchTransaction(tr) {
      if (!tr.docChanged) dispatchTransaction!.call(this, tr);
    },
  });
}, 100_000);
afterAll(endPage);

function fire(target: Element, types: readonly string[], buttons = 0): void {
  const { left, top, width, height } = target.getBoundingClientRect();
  const at = { clientX: left + width / 2, clientY: top + height / 2, detail: 1, cancelable: true, buttons };
  for (const type of types) {
    const Kind = type.startsWith('pointer') ? PointerEvent : MouseEvent;
    // What has gone by the press can't hear the rest.
    const heard = target.isConnected ? target : document.body;
    heard.dispatchEvent(new Kind(type, { ...at, bubbles: !type.endsWith('enter') }));
  }
}

/** On a busy machine the first pieces take their time. */
const drawn = (selector: string) =>
  vi.waitFor(
    () => {
      const part = document.querySelector(selector);
      expect(part, selector).not.toBeNull();
      return part!;
    },
    { timeout: 100_000 },
  );

/** Opens a note that holds everything, with all that the pointer brings up over its parts. */
async function open(markup = `${allOtherParts}<div>end</div>`): Promise<void> {
  const isWhole = markup.startsWith(allOtherParts);
  vq().setup({
    guid: 'g',
    title: 'T',
    vqml: `<vq-note>${markup}</vq-note>`,
    editable: true,
    resources: [{ hash: 'aa11aa11aa11aa11aa11aa11aa11aa11', ...picture }],
  } as any);
  vq().queryCommandValue('content');
  const { dom, state } = view();
  if (isWhole) {
    view().updateState(state.apply(state.tr.insert(0, tableOfAllCells(state.schema))));
    for (const part of ['.cm-tools button', '.vq-media-image__size-handle', 'td .viewContainer'])
      await drawn(part);
  }
  for (const element of dom.querySelectorAll(':not(svg *)')) fire(element, ['mouseenter', 'mouseover']);
  if (isWhole)
    for (const part of ['[class*=tableOperateBtn]', '[class*=adjustline]', 'vq-table [class*=insertion]'])
      await drawn(part);
  view().focus();
  const { doc, tr } = view().state;
  view().dispatch(
    tr.setSelection(
      TextSelection.create(
        doc,
        doc.content.size - 1 - doc.lastChild!.textContent.length,
        doc.content.size - 1,
      ),
    ),
  );
  await turn();
}

const controls = 'button, [role=button], [role=combobox], [role=option], [class*=scrollbar], td *';
/** What says by its cursor that it can be dragged. */
const isHandle = (part: Element) => /resize|grab/.test(getComputedStyle(part).cursor);

/** Those that opened last come first. */
const parts = () =>
  [
    ...document.querySelectorAll<HTMLElement>('vq-panels *, #vq-components *'),
    ...view().dom.querySelectorAll<HTMLElement>('*'),
  ].filter(part => !part.closest('svg') && (part.matches(controls) || isHandle(part)));

/** Of colours, and of entries with the same icon, one stands for all. */
const kindOf = (part: Element) =>
  [part.tagName, part.getAttribute('class'), part.getAttribute('aria-label')]
    .join(' ')
    .replace(/#.*|\d+/g, '') + part.querySelector('use')?.getAttribute('href');

const hold = (part: Element) => fire(part, ['pointerdown', 'mousedown', 'pointermove', 'mousemove'], 1);
const letGo = (part: Element) => fire(part, ['pointerup', 'mouseup', 'click']);

function leave(): void {
  leaveByKeyAndPress(view().dom.lastElementChild!);
  for (const dialog of document.querySelectorAll('dialog[open]')) dialog.dispatchEvent(new Event('cancel'));
}

async function openAnswer(): Promise<void> {
  await open('<div>text</div>');
  openAIPopover();
  const record = {
    requestInfo: { requestId: 'r', scenarioName: 'free', description: { input: 'a' } },
    dependents: [],
    originMessageText: 'An answer',
    safeMessageText: 'An answer',
    questionList: ['Why?'],
    status: 3,
  };
  dispatchToStore(updateAIPopover({ status: 'complete', aiWriteRecordList: [record], currPage: 1 }));
  // Before the buttons that take the answer away.
  fire(await drawn('[role=dialog] fieldset button'), ['click']);
}

async function openEmpty(): Promise<void> {
  await open('<div><br/></div>');
  await drawn('.placeholder button');
}

const whole = 'a note that holds everything';
test.each([
  [whole, () => {}],
  ['an empty note', openEmpty],
  ['an answer of the assistant', openAnswer],
])(
  'nothing that is pressed leaves a listener or a timer behind: %s',
  { timeout: 300_000 },
  async (name, start) => {
    // Pressed again in the same note: its end would also end what had been forgotten.
    await open();
    const round = async () => {
      await start();
      const pressed = new Set<string>();
      const known = new WeakSet<Element>();
      const isNew = (part: Element) => {
        if (known.has(part)) return false;
        known.add(part);
        const before = pressed.size;
        return pressed.add(kindOf(part)).size > before;
      };
      // The toolbar is the same over every note.
      if (name !== whole)
        for (const part of document.querySelectorAll('#topmenu-container *')) known.add(part);
      const next = () => parts().find(isNew);
      // What a panel has hidden comes back.
      const uncovered = async () => {
        leave();
        await turn();
        return next();
      };
      for (let part = next(); part; part = next() ?? (await uncovered())) {
        if (view().dom.contains(part)) leave();
        hold(part);
        letGo(part);
        await turn();
      }
      leave();
    };
    // What is fetched on first use comes late: after some rounds all are alike.
    if (name !== whole) for (let i = 0; i < 3; i++) await round();
    const left = await leftBehind(held, round);
    expect(left).toEqual([]);
  },
);
const endings: Record<string, () => unknown> = {
  'the next note comes': () => {},
  'the note is closed': () => vq().cleanup(),
  'nobody may write there any more': () => vq().execCommand('active', 'false' as never),
};

test.each(Object.entries(endings))(
  'what is open and held at once is gone when %s',
  { timeout: 300_000 },
  async (_, end) => {
    const left = await leftBehind(held, async () => {
      await open();
      const found = new Map(parts().map(part => [kindOf(part), part]));
      for (const part of found.values()) hold(part);
      for (const part of found.values()) fire(part, ['click']);
      await turn();
      await end();
      await open('<div>next</div>');
      // In the end the button is let go.
      fire(document.body, ['pointerup', 'mouseup']);
    });
    expect(left).toEqual([]);
  },
);
