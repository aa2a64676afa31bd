/** However a template's application ends, the next one begins on a page that nothing of it is left on. */
import { createRoot } from 'react-dom/client';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { leftBehind, watchPage } from '../../common/testing/watchPage';
import { galleryState } from '../gallery/galleryState';
import type { TemplateRecord } from '../store/catalogue/catalogueTypes';
import { GalleryTemplateStore } from '../store/catalogue/GalleryTemplateStore';
import { bytesOf, framed, serveCatalogue } from '../store/testing/catalogueService';
import { GalleryApp } from './GalleryApp';
import './gallery.css';

// Each request is given up after a minute, whatever comes of it.
const held = watchPage(100_000);
const globals = globalThis as Record<string, any>;
const template = { templateId: 1, title: 'Bees', state: 'PRODUCTION', templateType: 'NOTE' };
const construction = { notes: [{ noteid: 'n', version: 1, title: 'n', order: 0, content: 'text' }] };
const record = { ...template, construction } as unknown as TemplateRecord;

/** What the service makes of the template that is being applied. */
let coming: Promise<TemplateRecord>;
/**
 * Both are set anew for each case, so a case settles its own promise and not that of the case
 * before.
 */
let answer: (template: TemplateRecord) => void;
let refuse: (reason: unknown) => void;
/**
 * Counts on through all cases and is not set back, so a case compares it with its own starting
 * value.
 */
let applied = 0;

// The app is rendered once for all cases, so each of them starts on the page that the one before
// it has left.
beforeAll(async () => {
  serveCatalogue({ series: [], templates: [] });
  const service = globalThis.fetch;
  const suggested = JSON.stringify([{ ...template, construction: JSON.stringify(construction) }]);
  // Only the suggestions are answered here, with the one template "Bees"; other requests go on to
  // the empty catalogue.
  vi.stubGlobal('fetch', (address: string, init: RequestInit) =>
    address.endsWith('GetRecommendTemplates')
      ? Promise.resolve(framed(bytesOf('GetRecommendTemplatesReply', { templates: suggested })))
      : service(address, init),
  );
  // A call with waitForFormat gets the promise that the current case settles, read at the time of
  // the call; other calls get the record at once.
  vi.spyOn(GalleryTemplateStore.prototype, 'getTemplate').mockImplementation((_, options) =>
    options?.waitForFormat ? coming : Promise.resolve(record),
  );
  globals.brimPattern = { handlePageEvent: (name: string) => void (name === 'applyTemplate' && applied++) };
  createRoot(document.body.appendChild(document.createElement('div'))).render(<GalleryApp />);
  await vi.waitFor(() => expect(globals.brimPattern.setup).toBeTruthy());
  const user = { userID: Math.random(), accountType: 'FREE', serviceHost: 'a.example' };
  globals.brimPattern.setup({ rte: { locale: 'en' }, env: {}, user, templates: { nux: true } });
});
afterAll(() => {
  globals.store.close();
  vi.unstubAllGlobals();
});

/**
 * Waits until exactly one button has that text, so a second one of the same name fails the case
 * instead of being pressed by chance.
 */
const press = async (name: string) => {
  const buttons = () => [...document.querySelectorAll('button')].filter(each => each.textContent === name);
  await expect.poll(buttons).toHaveLength(1);
  buttons()[0].click();
};
const isApplying = () => Boolean(document.querySelector('[role=status]'));
const comeBack = () => {
  document.dispatchEvent(new Event('visibilitychange'));
  window.dispatchEvent(new Event('focus'));
};
const isOpen = () => Boolean(document.querySelector('[role=dialog][aria-modal]'));

const places: Record<string, () => Promise<void>> = {
  'the page': () => press('Try it'),
  async 'the preview'() {
    await press('Bees');
    await press('Use');
    await press('Save as note');
  },
};

const handOver = async () => {
  const before = applied;
  answer(record);
  await expect.poll(() => applied).toBe(before + 1);
};
const closedByHost = async () => {
  globals.brimPattern.webviewClosed();
  await expect.poll(isOpen).toBe(false);
};
const endings: Record<string, () => Promise<unknown>> = {
  async 'it is done, and the user comes back'() {
    await handOver();
    // Being handed to the host doesn't end the application: the status stays until the user comes
    // back.
    expect(isApplying()).toBe(true);
    comeBack();
  },
  'it is refused': async () => refuse(new Error('refused')),
  'there is no connection': async () => refuse({ fast: true }),
};
const previewEndings: typeof endings = {
  ...endings,
  async 'the host closes the preview once it is done'() {
    await handOver();
    await closedByHost();
  },
  // The refusal comes only after the dialog is gone, so it reaches an application whose preview no
  // longer exists.
  async 'the host closes the preview before'() {
    await closedByHost();
    refuse(new Error('too late'));
  },
};

test.each([
  ...Object.entries(endings).map(([name, end]) => ['the page', name, end] as const),
  ...Object.entries(previewEndings).map(([name, end]) => ['the preview', name, end] as const),
])('a template applied from %s leaves nothing behind when %s', async (place, _, end) => {
  const left = await leftBehind(held, async () => {
    // Has to be in place before anything is pressed, because pressing is what makes the app ask
    // for the template.
    coming = new Promise((resolve, reject) => {
      answer = resolve;
      refuse = reject;
    });
    await places[place]();
    await expect.poll(isApplying).toBe(true);
    // Who looks at another app meanwhile finds it still under way.
    comeBack();
    // Gives the app a turn to react to the events above; without it the next check could pass
    // before their handlers' later work had run.
    await new Promise(resolve => setTimeout(resolve));
    expect(isApplying()).toBe(true);
    await end();
    await expect.poll(isApplying).toBe(false);
    // Closes a dialog that the ending left open, so that it isn't counted among what is left
    // behind. Where none is open, the check after it passes at once.
    document.body.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', bubbles: true }));
    await expect.poll(isOpen).toBe(false);
  });
  expect(left).toEqual([]);
  // A page that looks empty could still have a flag set in the store, which the next application
  // would start with.
  expect(galleryState.getState().applying).toEqual({ applyingStatus: false, modalApplyingStatus: false });
});
