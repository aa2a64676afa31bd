import { type ComponentType, type RefObject, useEffect } from 'react';
import { getEditorInstance } from '../../../base/editor/editorInstance';
import { useStoreValue } from '../../../base/store/useStoreValue';
import { closeSubmenu } from '../runToolbarItem';
import { type ToolbarState, useToolbarState } from '../toolbarState';
import { AISubmenu } from './AISubmenu';
import { ColorSubmenu } from './ColorSubmenu';
import { FontFamilySubmenu } from './FontFamilySubmenu';
import { FontSizeSubmenu } from './FontSizeSubmenu';
import { LineSpacingSubmenu } from './LineSpacingSubmenu';
import {
  AlignSubmenu,
  AttachmentSubmenu,
  FormatPainterSubmenu,
  IndentSubmenu,
  ListSubmenu,
  TextStyleSubmenu,
} from './simpleSubmenus';
import { TableSubmenu } from './TableSubmenu';

export interface SubmenuProps {
  /** The toolbar, which holds the control that opened the submenu. */
  container: RefObject<HTMLElement | null>;
  state: ToolbarState;
}

const ToolbarSubmenus: { readonly [name: string]: ComponentType<SubmenuProps> } = {
  head: TextStyleSubmenu,
  fontsize: FontSizeSubmenu,
  lineheight: LineSpacingSubmenu,
  fontname: FontFamilySubmenu,
  align: AlignSubmenu,
  indentAndOutdent: IndentSubmenu,
  list: ListSubmenu,
  color: props => <ColorSubmenu {...props} type="setForecolor" />,
  highlight: props => <ColorSubmenu {...props} type="setHighlight" />,
  table: props => <TableSubmenu {...props} command="inserttable" />,
  smarttable: props => <TableSubmenu {...props} command="insertsmarttable" />,
  attachment: AttachmentSubmenu,
  formatpainter: FormatPainterSubmenu,
  ai: AISubmenu,
};

function OpenSubmenu({ name, container }: { name: string; container: SubmenuProps['container'] }) {
  const state = useToolbarState();
  useEffect(() => {
    // The toolbar may stand in the page that frames this one.
    const pages = new Set([document, container.current?.ownerDocument ?? document]);
    const hasFocus = () => !!container.current?.querySelector(':focus');
    // What was typed into a field counts when the field is left, which must be before it goes. One writes on in the note.
    const leave = () => {
      if (hasFocus()) getEditorInstance()?.view.focus();
      closeSubmenu();
    };
    const onPress = ({ target }: Event) => {
      if (container.current?.contains(target as Node)) return;
      // There the press itself leaves the field, once it has met its line, which may move away then.
      const isInNote = getEditorInstance()?.view.dom.contains(target as Node);
      if (isInNote && hasFocus()) addEventListener('mouseup', leave, { capture: true, once: true });
      else leave();
    };
    // Opened by the pointer, it leaves the focus in the note.
    const onKeyDown = ({ key }: KeyboardEvent) => key === 'Escape' && closeSubmenu();
    for (const page of pages) page.addEventListener('mousedown', onPress, true);
    document.addEventListener('keydown', onKeyDown);
    return () => {
      for (const page of pages) page.removeEventListener('mousedown', onPress, true);
      document.removeEventListener('keydown', onKeyDown);
    };
  }, [container]);
  const Content = ToolbarSubmenus[name];
  return Content && <Content container={container} state={state} />;
}

/** The one open submenu. */
export function Submenu({ container }: { container: SubmenuProps['container'] }) {
  const name = useStoreValue(state => state.topMenu.expandedSubmenu);
  return name && <OpenSubmenu key={name} name={name} container={container} />;
}
