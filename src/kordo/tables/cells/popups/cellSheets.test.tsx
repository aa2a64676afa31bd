/*
 * Tries the phone sheets in a real browser: the slider, the contact picker, the option editor and
 * the column type form. `show` mounts one sheet and keeps its root, which `afterEach` unmounts.
 * `serveContacts` puts a stub in place of `fetch`, and a promise handed to it decides when the
 * answers come. Tests of confirming catch the function that a sheet passes to `onFinish` and run
 * it themselves, as the sheet's owner would. What counts in the end is mostly the last call of
 * `onChange`.
 */
import { act, type ReactElement } from 'react';
import { createRoot, type Root } from 'react-dom/client';
import { afterEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { kordoL10n } from '../../../base/l10n/localizer';
import { setLocale, setUserInfo } from '../../../base/store/actions';
import { dispatchToStore } from '../../../base/store/editorStore';
import {
  MobileColumnType,
  MobileContactPicker,
  MobileOptionEditor,
  MobileSlider,
} from './cellSheetComponents';

let root: Root;

function show(sheet: ReactElement): void {
  dispatchToStore(setLocale('en'));
  const place = document.body.appendChild(document.createElement('div'));
  // There is one `root` for the cleanup, so a test that shows a second sheet has to unmount the
  // first one itself.
  root = createRoot(place);
  act(() => root.render(sheet));
}

/** The service knows these people, and says so in its time. */
function serveContacts(names: string[], until?: Promise<void>): void {
  dispatchToStore(setUserInfo({ serviceHost: 'service.test' }));
  const contactedUsers = names.map(name => ({ userId: name, nickName: name }));
  // Every address gets this same answer, the profile requests too. They find no `userProfile` in
  // it, so the contacts come without an avatar.
  vi.stubGlobal('fetch', async () => {
    await until;
    return Response.json({ data: { contactedUsers } });
  });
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
  // Out of bounds is allowed while typing. Only the Tab below, which leaves the field, brings the
  // 150 down to 100.
  expect(onChange).toHaveBeenLastCalledWith(150);
  await userEvent.tab();
  expect(onChange).toHaveBeenLastCalledWith(100);

  await field.fill('42');
  // A finger on the slider leaves the focus in the field.
  const slider = page.getByRole('slider').element() as HTMLInputElement;
  // `stepUp` moves the slider from 42 to 43 but fires no event, so the input event that React
  // listens for is sent by hand. The field must then show 43 and drop its typed text.
  slider.stepUp();
  slider.dispatchEvent(new Event('input', { bubbles: true }));
  await expect.element(field).toHaveValue(43);

  // Who looks a number up in another app comes back to write it.
  await field.clear();
  // The event is sent without moving the focus, as when the whole window is left. Had the field
  // been pulled back within its bounds here, the old number would stand in it again and the 6
  // would be added to that.
  field.element().dispatchEvent(new FocusEvent('focusout', { bubbles: true }));
  await userEvent.keyboard('6');
  await expect.element(field).toHaveValue(6);
});

test('a name that was picked before is taken back, also while the contacts are on their way', async () => {
  // This promise never settles, so the whole test runs while the contacts are still awaited.
  serveContacts([], new Promise(() => {}));
  const onChange = vi.fn();
  let finish = () => {};
  show(
    <MobileContactPicker
      defaultSelected={[{ uuid: 'a', name: 'Ann' }]}
      onChange={onChange}
      onFinish={run => {
        finish = run;
      }}
    />,
  );
  const field = page.getByRole('textbox');
  await field.fill('Ann');
  // Confirming may add a typed name but never takes one out. Enter on the same text does take it
  // out, which the next step shows.
  act(() => finish());
  expect(onChange, 'to confirm the sheet takes nobody out').not.toHaveBeenCalled();
  await userEvent.keyboard('{Enter}');
  expect(onChange).toHaveBeenLastCalledWith(
    expect.objectContaining({ selectedOptions: [], isAddOption: false }),
  );
  // Part of a name is no match for Enter: “An” becomes a contact of its own.
  await field.fill('An');
  await userEvent.keyboard('{Enter}');
  const [{ selectedOptions, isAddOption }] = onChange.mock.lastCall!;
  expect([selectedOptions.map(({ name }: { name: string }) => name), isAddOption]).toEqual([['An'], true]);
});

test('a name that was typed before the contacts came can be taken back when they are there', async () => {
  let answer = () => {};
  serveContacts(
    ['Ann', 'Bob'],
    new Promise(resolve => {
      // Keeps the resolver, so that the test can let the contacts arrive after Bob was typed and
      // entered.
      answer = resolve;
    }),
  );
  const onChange = vi.fn();
  show(<MobileContactPicker onChange={onChange} />);
  await page.getByRole('textbox').fill('Bob');
  await userEvent.keyboard('{Enter}');
  answer();
  await expect.element(page.getByRole('option', { name: 'Ann' })).toBeVisible();
  // The typed Bob and the Bob of the service must count as one: the option arrives already
  // selected, and a click on it leaves nobody picked.
  await page.getByRole('option', { name: 'Bob', selected: true }).click();
  expect(onChange.mock.lastCall![0].selectedOptions).toEqual([]);
});

test.each([
  ['Bob', ['Ann', 'Bob']],
  // As a phone's keyboard writes a word that it has suggested.
  ['Bob ', ['Ann', 'Bob']],
  ['bob', ['Ann', 'Bob']],
  ['Carol', ['Ann', 'Carol']],
  ['ann', ['Ann']],
  ['Ann', ['Ann']],
  ['Bo', ['Ann']],
])('“%s” counts when a sheet is confirmed, if it is a whole name', async (typed, expected) => {
  // Ann is picked at the start of each case. “Bob ” and “bob” still find Bob, Carol is unknown and
  // gets added, “ann” finds Ann and leaves her picked, and “Bo” is merely part of a name that is
  // on offer, so it is dropped.
  serveContacts(['Ann', 'Bob']);
  let finish = () => {};
  let picked = ['Ann'];
  const onFinish = (run: () => void) => {
    finish = run;
  };
  const confirm = async () => {
    // The contacts have to be there before the typing, because whether a text is part of a known
    // name depends on them.
    await expect.element(page.getByRole('option', { name: 'Bob' })).toBeVisible();
    await page.getByRole('textbox').fill(typed);
    act(() => finish());
    expect(picked).toEqual(expected);
  };
  show(
    <MobileContactPicker
      defaultSelected={[{ uuid: 'Ann', name: 'Ann' }]}
      onFinish={onFinish}
      onChange={({ selectedOptions }) => {
        picked = selectedOptions.map(({ name }) => name);
      }}
    />,
  );
  await confirm();
  act(() => root.unmount());

  picked = ['Ann'];
  // The same cases have to hold for options, so the second half repeats them with the same names
  // in the option editor.
  const options = ['Ann', 'Bob'].map(title => ({ title, color: '', backgroundColor: '' }));
  show(
    <MobileOptionEditor
      mode="multipleSelect"
      allOptions={options}
      selectedOptions={options.slice(0, 1)}
      onFinish={onFinish}
      onChange={({ selectedOptions }) => {
        picked = selectedOptions.map(({ title }) => title);
      }}
    />,
  );
  await confirm();
});

test('a new option is picked in place of the old one and has a colour of its own', async () => {
  const onChange = vi.fn();
  const red = { title: 'Red', color: '#000000', backgroundColor: '#ffffff' };
  // No `mode` is given, so the editor takes a single choice and Blue pushes Red out. The new
  // option goes to the end of the list, which is why its colour is read at index 1 below.
  show(<MobileOptionEditor allOptions={[red]} selectedOptions={[red]} onChange={onChange} />);
  await page.getByRole('textbox').fill('Blue');
  await userEvent.keyboard('{Enter}');
  const [report] = onChange.mock.lastCall!;
  expect(report.selectedOptions.map(({ title }: { title: string }) => title)).toEqual(['Blue']);
  expect(report.allOptions).toHaveLength(2);
  expect(report.isAddOption).toBe(true);
  expect(report.allOptions[1].color).not.toBe(red.color);
});

test('a column whose type was only tried keeps its settings, also those that were just made', async () => {
  kordoL10n.setLocale('en');
  const dataChange = vi.fn();
  const typeData = { type: 'degree', data: { icons: 'bulb', maxDegree: 10, options: [] } };
  show(<MobileColumnType popup={{ id: 'id', typeData }} dataChange={dataChange} />);
  const choose = async (field: string, option: string) => {
    await page.getByRole('combobox', { name: field }).click();
    await page.getByRole('option', { name: option }).click();
  };
  // Goes from the scale to a number and back, one report for each choice. The second report must
  // equal the data at the start, with the bulb and the 10 still in it.
  for (const name of ['Number', 'Scale']) await choose('Column Datatype', name);
  expect(dataChange).toHaveBeenCalledTimes(2);
  expect(dataChange).toHaveBeenLastCalledWith(typeData);
  await choose('Max', '7');
  for (const name of ['Number', 'Scale']) await choose('Column Datatype', name);
  // The 7 was chosen in the form and was never in `typeData`, so it has to outlive the change of
  // type as well.
  expect(dataChange).toHaveBeenLastCalledWith({ ...typeData, data: { ...typeData.data, maxDegree: 7 } });
});
