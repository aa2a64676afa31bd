import { act, type ReactElement } from 'react';
import { createRoot, type Root } from 'react-dom/client';
import { afterEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { setLocale } from '../../../base/store/actions';
import { dispatchToStore } from '../../../base/store/editorStore';
import { MobileContactPicker, MobileOptionEditor, MobileSlider } from './cellSheetComponents';

let root: Root;

function show(sheet: ReactElement): void {
  dispatchToStore(setLocale('en'));
  const place = document.body.appendChild(document.createElement('div'));
  root = createRoot(place);
  act(() => root.render(sheet));
}

afterEach(() => {
  act(() => root.unmount());
  vi.unstubAllGlobals();
});

test('the number of a slider can be deleted and written anew, and is pulled back within the bounds', async () => {
  const onChange = vi.fn();
  show(<MobileSlider defaultValue={20} onChange={onChange} />);
  const field = page.getByRole('spinbutton');
  await field.clear();
  await userEvent.keyboard('42');
  expect(onChange).toHaveBeenLastCalledWith(42);
  await field.fill('150');
  expect(onChange).toHaveBeenLastCalledWith(150);
  await userEvent.tab();
  expect(onChange).toHaveBeenLastCalledWith(100);

  await field.fill('42');
  // A finger on the slider leaves the focus in the field.
  const slider = page.getByRole('slider').element() as HTMLInputElement;
  slider.stepUp();
  slider.dispatchEvent(new Event('input', { bubbles: true }));
  await expect.element(field).toHaveValue(43);

  // Who looks a number up in another app comes back to write it.
  await field.clear();
  field.element().dispatchEvent(new FocusEvent('focusout', { bubbles: true }));
  await userEvent.keyboard('6');
  await expect.element(field).toHaveValue(6);
});

test('a name that was picked before is taken back, also while the contacts are on their way', async () => {
  vi.stubGlobal('fetch', () => new Promise(() => {}));
  const onChange = vi.fn();
  show(<MobileContactPicker defaultSelected={[{ uuid: 'a', name: 'Ann' }]} onChange={onChange} />);
  const field = page.getByRole('textbox');
  await field.fill('Ann');
  await userEvent.keyboard('{Enter}');
  expect(onChange).toHaveBeenLastCalledWith(
    expect.objectContaining({ selectedOptions: [], isAddOption: false }),
  );
  await field.fill('An');
  await userEvent.keyboard('{Enter}');
  const [{ selectedOptions, isAddOption }] = onChange.mock.lastCall!;
  expect([selectedOptions.map(({ name }: { name: string }) => name), isAddOption]).toEqual([['An'], true]);
});

test('a new option is picked in place of the old one and has a colour of its own', async () => {
  const onChange = vi.fn();
  const red = { title: 'Red', color: '#000000', backgroundColor: '#ffffff' };
  show(<MobileOptionEditor allOptions={[red]} selectedOptions={[red]} onChange={onChange} />);
  await page.getByRole('textbox').fill('Blue');
  await userEvent.keyboard('{Enter}');
  const [report] = onChange.mock.lastCall!;
  expect(report.selectedOptions.map(({ title }: { title: string }) => title)).toEqual(['Blue']);
  expect(report.allOptions).toHaveLength(2);
  expect(report.isAddOption).toBe(true);
  expect(report.allOptions[1].color).not.toBe(red.color);
});
