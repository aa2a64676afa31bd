/** Whatever is opened or begun by the pointer is gone from the page when it has ended, in whichever way. */

import { TextSelection } from 'prosemirror-state';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { leaveByKeyAndPress, leftBehind, watchPage } from '../../../common/testing/watchPage';
import { openAIPopover } from '../../ai/context/aiContext';
import { getEditorInstance } from '../../base/editor/editorInstance';
import { updateAIPopover } from '../../base/store/actions';
import { dispatchToStore } from '../../base/store/editorStore';
import { VisibilityObserver } from '../../base/views/VisibilityObserver';
import { allOtherParts, tableOfAllCells } from '../testing/everyPart';
import { endPage, silenceConsole, startPage, vq } from '../testing/startPage';

const held = watchPage();

const drawing = `data:image/svg+xml,${encodeURIComponent('<svg xmlns="http://www.w3.org/2000/svg" width="400" height="100"/>')}`;
const picture = { url: drawing, mime: 'image/svg+xml', state: 'loaded', metaexist: true };
const scenarios = [{ scenarioName: 'outline' }, { scenarioName: 'shorten' }, { scenarioName: 'tone' }];
const aiConfig = {
  clientEnabled: true,
  helpMeReadEnabled: true,
  helpMeWriteEnabled: true,
  defaultScenarioName: 'free',
  scenario: {
    free: { type: 3 },
    outline: { type: 3, 'en-text': 'Outline' },
    shorten: { type: 1, 'en-text': 'Make shorter' },
    tone: { type: 2, 'en-text': 'Tone', options: [{ 'en-text': 'Kind', tone: 'kind' }] },
  },
  adjust: scenarios,
  placeholderV2: scenarios,
  placeholderMore: [{ 'en-text': 'More', scenarios: ['outline', 'tone'] }],
};

const view = () => getEditorInstance()!.view;
const turn = () => new Promise(resolve => setTimeout(resolve));

beforeAll(async () => {
  silenceConsole();
  vi.spyOn(window, 'open').mockReturnValue(null);
  vi.spyOn(window, 'fetch').mockImplementation(async () =>
    Response.json({ status: { code: 8200 }, data: {} }),
  );
  await page.viewport(1300, 4000);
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
});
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
  const isDrawn = (...selectors: string[]) =>
    vi.waitFor(() => {
      for (const part of selectors) expect(dom.querySelector(part), part).not.toBeNull();
    });
  if (isWhole) {
    view().updateState(state.apply(state.tr.insert(0, tableOfAllCells(state.schema))));
    await isDrawn('.cm-tools button', '.vq-media-image__size-handle', 'td .viewContainer');
  }
  for (const element of dom.querySelectorAll(':not(svg *)')) fire(element, ['mouseenter', 'mouseover']);
  if (isWhole)
    await isDrawn('[class*=tableOperateBtn]', '[class*=adjustline]', 'vq-table [class*=insertion]');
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

const controls =
  'button, [role=button], [role=combobox], [role=option], .vq-media-image__size-handle, [class*=scrollbar], td *';

/** Those that opened last come first. */
const parts = () =>
  [
    ...document.querySelectorAll<HTMLElement>('vq-panels *, #vq-components *'),
    ...view().dom.querySelectorAll<HTMLElement>('*'),
  ].filter(part => part.matches(controls) && !part.matches('svg *'));

/** Of entries and colours one stands for all. */
const kindOf = (part: Element) =>
  `${part.tagName} ${part.getAttribute('class')} ${part.getAttribute('aria-label')}`.replace(/#.*|\d+/g, '');

const hold = (part: Element) => fire(part, ['pointerdown', 'mousedown', 'pointermove', 'mousemove'], 1);
const letGo = (part: Element) => fire(part, ['pointerup', 'mouseup', 'click']);

function leave(): void {
  leaveByKeyAndPress(view().dom.lastElementChild!);
  for (const dialog of document.querySelectorAll('dialog[open]')) dialog.dispatchEvent(new Event('cancel'));
}

const starts: Record<string, () => Promise<unknown>> = {
  'a note that holds everything': () => open(),
  'an empty note': () => open('<div><br/></div>'),
  'an answer of the assistant': async () => {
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
    const adjust = () => document.querySelector('[role=dialog] fieldset button');
    await vi.waitFor(() => expect(adjust()).not.toBeNull());
    fire(adjust()!, ['click']);
  },
};

test.each(Object.entries(starts))(
  'nothing that is pressed leaves a listener or a timer behind: %s',
  { timeout: 300_000 },
  async (name, start) => {
    const left = await leftBehind(held, async () => {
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
      if (name !== 'a note that holds everything')
        for (const part of document.querySelectorAll('#topmenu-container *')) known.add(part);
      for (let part = parts().find(isNew); part; part = parts().find(isNew)) {
        if (view().dom.contains(part)) leave();
        hold(part);
        letGo(part);
        await turn();
      }
      leave();
    });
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
