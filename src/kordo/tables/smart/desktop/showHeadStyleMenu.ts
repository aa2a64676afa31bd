/*
 * Opens the menu in which one style of a column's head gets its value: a colour picker, a plain
 * list, or grouped fonts from `fontItems`. A pick goes to the `choose` callback, and the head
 * itself is not changed here.
 */
import type { MenuEntry } from '../../../../common/ui/menu/menuTypes';
import { editorConfig } from '../../../base/config/editorConfig';
import { platform } from '../../../base/config/platform';
import { createMenu } from '../../../base/store/actions';
import { dispatchToStore, editorStore } from '../../../base/store/editorStore';
import { editorIcons } from '../../../base/widgets/editorIcons';
import { openFontLibrary } from '../smartTableActions';
import type { HeadChoice, HeadOperation } from './headStyles';

/** The host's library, the fonts that every device has, and those that were used of late. */
function fontItems(builtIn: readonly HeadChoice[], item: (choice: HeadChoice) => MenuEntry): MenuEntry[] {
  // Each font entry is drawn in the font that it stands for.
  const font = (choice: HeadChoice) => ({ ...item(choice), style: { fontFamily: String(choice.value) } });
  // Read when the menu opens. The quotes make the identifier a CSS string, so it is valid as a
  // font family whatever characters such as spaces it holds.
  const recent = editorStore
    .getState()
    .client.fonts.recentlyUsed.map(({ fontGuid, fontTitle }) =>
      font({ label: fontTitle ?? fontGuid, value: `'${fontGuid}'` }),
    );
  // Without a library the entry stays in the menu, but disabled.
  const hasLibrary = !editorConfig.getConfig().env.isSabrotel && !platform.getIsWeb();
  return [
    {
      type: 'item',
      label: 'Font Library',
      icon: editorIcons.library,
      enabled: hasLibrary,
      action: openFontLibrary,
    },
    { type: 'spacer', label: 'Default Font' },
    ...builtIn.map(font),
    ...(recent.length ? [{ type: 'spacer', label: 'Recently Used' }, ...recent] : []),
  ];
}

/** The values, or the colours, of one style of a head, under its button. */
export function showHeadStyleMenu(
  button: Element,
  { choices = [], label, name }: HeadOperation,
  current: unknown,
  choose: (picked: string | number) => void,
): void {
  // The tick needs strict equality, so `current` must have the type of the choice's value.
  const item = ({ label, value }: HeadChoice): MenuEntry => ({
    type: 'item',
    label,
    value: value === current,
    action: () => choose(value),
  });
  const isFont = name === 'fontFamily';
  let items: MenuEntry[];
  if (choices === 'colours') items = [{ type: 'colorpicker', label, value: current, action: choose }];
  else items = isFont ? fontItems(choices, item) : choices.map(item);
  // The menu starts four pixels below the button.
  const { left, bottom } = button.getBoundingClientRect();
  const menuClassName = isFont ? 'smartTableFontnameMenu' : undefined;
  dispatchToStore(createMenu({ xPosition: left, yPosition: bottom + 4, items, menuClassName }));
}
