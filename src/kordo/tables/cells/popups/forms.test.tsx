/*
 * Tries the small form controls of the table popups in a real browser: the list of options to
 * edit, the option list, the number field, the popup and the form of a select cell. `show` renders
 * one of them into an element of its own and leaves its cleanup in `unmount`, which runs after
 * each test. The tests act through the page as a user does, and then compare what the callbacks
 * were given.
 */
import { createRoot } from 'react-dom/client';
import { afterEach, describe, expect, it, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { block, p } from '../../../base/testing/noteView';
import { capsulePalette, getDarkmodeStyle } from '../../../base/widgets/forms/capsulePalette';
import { Popup } from '../../../base/widgets/forms/Popup';
import { optionsIn } from '../cellValues';
import { ItemInput, type OptionItem } from './ItemInput';
import { NumberInput } from './NumberInput';
import { Option, OptionSelect } from './OptionSelect';
import { OptionForm } from './TableSelectPopup';

let unmount = () => {};
afterEach(() => unmount());

function show(content: React.ReactNode) {
  const element = document.body.appendChild(document.createElement('div'));
  const root = createRoot(element);
  root.render(content);
  // The element goes too, so that a lookup by role in the next test finds just that test's
  // controls.
  unmount = () => {
    root.unmount();
    element.remove();
  };
  return { render: (next: React.ReactNode) => root.render(next) };
}

describe('ItemInput', () => {
  const last = { title: 'last', ...capsulePalette[9].normal };

  it('gives a new option the next colour, and takes no title twice', async () => {
    const onChange = vi.fn<(items: OptionItem[]) => void>();
    show(<ItemInput value={[last]} maxItems={3} onChange={onChange} />);
    const field = page.getByRole('textbox');
    await field.fill('new ');
    await userEvent.keyboard('{Enter}');
    // Entry 0 of the palette is expected to follow entry 9, which `last` has. The blank at the end
    // of the title is kept as typed.
    expect(onChange).toHaveBeenCalledWith([last, { title: 'new ', ...capsulePalette[0].normal }]);
    await field.fill('last');
    await userEvent.keyboard('{Enter}');
    expect(onChange.mock.lastCall![0]).toHaveLength(2);
    // The refused title stays in the field, and the last report still has two items.
    await expect.element(field).toHaveValue('last');
  });

  it('counts what is typed without Enter', async () => {
    const onChange = vi.fn<(items: OptionItem[]) => void>();
    show(<ItemInput value={[last]} onChange={onChange} />);
    const titles = () => onChange.mock.lastCall![0].map(({ title }) => title);
    await page.getByRole('textbox').fill('new');
    expect(titles()).toEqual(['last', 'new']);
    // The one button belongs to the item “last”. Removing that item must leave the unfinished
    // “new” in the report, which emptying the field then takes out.
    await page.getByRole('button').click();
    expect(titles()).toEqual(['new']);
    await page.getByRole('textbox').fill('');
    expect(titles()).toEqual([]);
  });

  it('has a field only while it has room', async () => {
    show(<ItemInput value={[last]} maxItems={1} onChange={vi.fn()} />);
    await expect.element(page.getByText('last')).toBeVisible();
    // `elements()` looks once and doesn't wait, so the line before it first makes sure that the
    // control is rendered.
    expect(page.getByRole('textbox').elements()).toHaveLength(0);
    await page.getByRole('button').click();
    await expect.element(page.getByRole('textbox')).toBeVisible();
  });

  it('knows the dark pair of palette colours only', () => {
    expect(getDarkmodeStyle('#80794B')).toEqual({ color: '#E1E6C1', backgroundColor: '#626644' });
    expect(getDarkmodeStyle('#123456')).toBe('#123456');
  });
});

describe('OptionSelect', () => {
  const options = ['a', 'b'].map(id => (
    <Option key={id} id={id}>
      {id}
    </Option>
  ));

  // “a” is selected at the start and “b” is clicked twice. In multiple mode the second click takes
  // “b” out again, while in single mode it reports “b” as a replacement once more, so a click
  // can't empty the choice.
  it.each([
    [
      'MULTIPLE',
      [
        [['a', 'b'], 'add'],
        [['a'], 'remove'],
      ],
    ],
    [
      'SINGLE',
      [
        [['b'], 'replace'],
        [['b'], 'replace'],
      ],
    ],
  ] as const)('reports what each choice does in %s mode', async (mode, changes) => {
    const onSelected = vi.fn();
    show(
      <OptionSelect mode={mode} defaultSelected={['a']} onSelected={onSelected}>
        {options}
      </OptionSelect>,
    );
    await page.getByText('b').click();
    await page.getByText('b').click();
    // The second argument, the chosen option, is left out of the comparison.
    expect(onSelected.mock.calls.map(([ids, , change]) => [ids, change])).toEqual(changes);
  });

  it('adds an option and selects it', async () => {
    const onSelected = vi.fn();
    show(
      <OptionSelect mode="MULTIPLE" onSelected={onSelected} add={{ id: 'c', children: 'new' }}>
        {options}
      </OptionSelect>,
    );
    await expect.element(page.getByText('new')).toHaveAttribute('aria-selected', 'true');
    // Nothing is clicked here: giving `add` is enough to select the option and report it. It
    // stands behind “a” and “b”, hence index 2.
    expect(onSelected).toHaveBeenCalledWith(['c'], expect.objectContaining({ id: 'c', index: 2 }), 'add');
  });
});

it('hides a popup at a click elsewhere only', async () => {
  show(
    <Popup popup xPosition={10} yPosition={10}>
      inside
    </Popup>,
  );
  await page.getByText('inside').click();
  await expect.element(page.getByText('inside')).toBeVisible();
  // A click sent to the body itself has its target outside the popup.
  document.body.click();
  await expect.element(page.getByText('inside')).not.toBeInTheDocument();
});

it('steps and checks a number, which counts while it is being typed', async () => {
  const onChange = vi.fn();
  show(<NumberInput defaultValue={9} min={0} max={10} onChange={onChange} />);
  const field = page.getByRole('spinbutton');
  await field.click();
  await userEvent.keyboard('{ArrowUp}{ArrowUp}');
  await field.fill('-5');
  await userEvent.keyboard('{Enter}');
  // From 9 the first arrow reaches the maximum of 10 and the second has nothing to report. The -5
  // comes out as a single report of 0.
  expect(onChange.mock.calls).toEqual([[10], [0]]);
  // Nothing to read: the number from before the writing stays.
  await field.fill('7');
  await field.fill('');
  await userEvent.tab();
  // The 7 is reported while it stands in the field. Leaving the field empty goes back to the 0
  // from before the writing began, not to the 7, and reports that.
  expect(onChange.mock.calls.slice(2)).toEqual([[7], [0]]);
  await expect.element(field).toHaveValue('0');
});

it('options can be picked and made beside a stored one without a title', async () => {
  // The form filters with `title.includes`, so even an option stored without a title must come out
  // of `optionsIn` with a string, or typing would throw.
  const cell = block('td', {}, p(block('capsuletext')));
  show(<OptionForm allOptions={optionsIn(cell)} darkmodeEnabled onChange={vi.fn()} />);
  await page.getByRole('textbox').fill('new');
  await expect.element(page.getByRole('button', { name: 'new' })).toBeVisible();
});

it('a cell whose text found no room among 20 options can have one of them', async () => {
  const onChange = vi.fn();
  // Twenty options fill the list. None of their titles contains “pasted”, so with the usual filter
  // no option would be left to click.
  const allOptions = Array.from({ length: 20 }, (_, i) => ({
    title: `option ${i}`,
    ...capsulePalette[0].normal,
  }));
  show(<OptionForm allOptions={allOptions} inputText="pasted" onChange={onChange} />);
  await page.getByRole('option', { name: 'option 7' }).click();
  expect(onChange.mock.lastCall![0].selectedOptions).toEqual([allOptions[7]]);
});

it('an option that was named with a blank behind it is picked by its name, and not made again', async () => {
  const onChange = vi.fn();
  // The form trims what is typed to “Red” and still has to find the stored “Red ”. If it didn't, a
  // second option would be made and `allOptions` would hold two.
  const option = { title: 'Red ', ...capsulePalette[0].normal };
  show(<OptionForm allOptions={[option]} onChange={onChange} />);
  await page.getByRole('textbox').fill('Red ');
  await userEvent.keyboard('{Enter}');
  expect(onChange.mock.lastCall![0]).toMatchObject({ allOptions: [option], selectedOptions: [option] });
});
