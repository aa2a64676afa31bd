/*
 * Builds the buttons of a format bar for one editor: icon, tooltip, active state, and what a click
 * does or opens. Changes to the text go through format, which hands them to whenComposed, and the
 * choice is then reported to onMenuClick. Active states and the size are read from the editor at
 * each render, so the component that uses the hook must render again when the selection or the
 * text changes. The bars choose from the result by id.
 */
import { useState } from 'react';
import { Icon } from '../../../../common/ui/icons/Icon';
import type { IconSymbol } from '../../../../common/ui/icons/iconSprite';
import { textIcons } from '../../../../common/ui/icons/textIcons';
import { noteLives } from '../../noteLives';
import type { LIST_TYPES } from '../../pageConstants';
import { ColorPicker } from '../../ui/ColorPicker';
import { svgAddress } from '../../ui/svgElement';
import type { EditorProps } from '../EditorProps';
import type { RichTextEditor } from '../RichTextEditor';
import { isAlignment, isBlockActive, isMarkActive, toggleBlock, toggleMark } from '../richTextCommands';
import { whenComposed } from '../typing/finishComposing';
import { AlignTypeSelector, FontsizePicker, FontsizeStepper, fontSizeOf, ListTypeSelector } from './choosers';
import type { MenuItem } from './FormatBar';
import classes from './formatBar.module.css';

const aiPicture = svgAddress(
  '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 24 24" fill="none" stroke="#8f7bff" stroke-width="1.6" stroke-linejoin="round" stroke-linecap="round"><path d="M11 4l1.7 4.8 4.800 1.700-4.800 1.700L11 17l-1.700-4.800-4.800-1.700 4.800-1.700zM18 15v4M16 17h4"/></svg>',
);

const drawn = (icon: IconSymbol) => <Icon icon={icon} size={18} />;

function SetColorIcon({ currentColor }: { currentColor: string }) {
  return (
    <>
      {drawn(textIcons.textColor)}
      <span className={classes.colour} style={{ background: currentColor }} />
    </>
  );
}

/**
 * Only these props matter here, so a bar without a mode can use the hook as well.
 */
type Options = Pick<EditorProps, 'noteMode' | 'onMenuClick' | 'theme'>;

/** All that a bar of formats can offer for an editor, by the ids of the buttons. */
export function useMenuItems(editor: RichTextEditor, { noteMode, onMenuClick, theme }: Options) {
  // The stripe under the icon shows the colour last picked in this bar, beginning with this grey;
  // it doesn't follow the colour of the text at the caret.
  const [colour, setColour] = useState('#4D4D4D');
  const size = fontSizeOf(editor);

  /** A word that is still being composed would go with the text that is drawn anew. */
  const format = (change: () => void) =>
    whenComposed({ editor, life: noteLives.current }, () => {
      change();
      return true;
    });

  const onAIClick = () => {
    const { plain } = editor.serializing();
    // With no text there is nothing to pass on, and the click does nothing.
    if (plain) onMenuClick?.('ai', plain);
  };
  const onSetColor = (picked: string) => {
    setColour(picked);
    format(() => toggleMark(editor, 'color', picked));
    // The report stands outside format, so it is made whether or not the change has been carried
    // out by then.
    onMenuClick?.('color');
  };
  const onSetListType = (type: (typeof LIST_TYPES)[number]) => {
    format(() => toggleBlock(editor, type));
    onMenuClick?.('list-type', type);
  };
  const onSetAlign = (alignment: string) => {
    // The check narrows the string to an alignment that toggleBlock takes. Any other value leaves
    // the text as it is but is still reported.
    if (isAlignment(alignment)) format(() => toggleBlock(editor, alignment));
    onMenuClick?.('text-align', alignment);
  };
  // Takes the bar's close first, so that the picker and the stepper share one handler. A choice of
  // 16 is stored as the mark "16px" and reported as the number 16, and then an open panel closes.
  const onSetFontSize = (close: () => void) => (next: number) => {
    format(() => toggleMark(editor, 'fontSize', `${next}px`));
    onMenuClick?.('font-size', next);
    close();
  };
  const mark = (kind: 'bold' | 'italic' | 'underline' | 'strikethrough', tooltipText: string) => ({
    tooltipText,
    iconComponent: drawn(textIcons[kind]),
    isActive: isMarkActive(editor, kind),
    // The kind is both the name of the mark and the name in the report, so the two can't drift
    // apart.
    onClick() {
      format(() => toggleMark(editor, kind));
      onMenuClick?.(kind);
    },
  });
  const align = (alignment: 'left' | 'center' | 'right', tooltipText: string) => ({
    tooltipText,
    iconComponent: drawn(textIcons[alignment]),
    isActive: isBlockActive(editor, alignment, 'align'),
    // Shares its handler with the alignment panel, so both ways change and report alike.
    onClick: () => onSetAlign(alignment),
  });

  // Each key becomes the id of its button in the page, and the bar looks items up by it. Renaming
  // one affects whatever finds the button by that id.
  return {
    AI: {
      tooltipText: '澜屿 AI',
      className: classes.ai,
      iconComponent: (
        <>
          <img src={aiPicture} alt="" width={20} height={20} />
          <span>澜屿 AI</span>
        </>
      ),
      onClick: onAIClick,
    },
    setColor: {
      tooltipText: '文字颜色',
      iconComponent: <SetColorIcon currentColor={colour} />,
      // The close that the bar offers is not used here, so the panel stays open and several
      // colours can be tried in turn.
      menuActionComponent: () => <ColorPicker darkmode={theme === 'dark'} onSetColorHandle={onSetColor} />,
    },
    setBold: mark('bold', '加粗'),
    setItalic: mark('italic', '斜体'),
    setUnderline: mark('underline', '下划线'),
    setStrikethrough: mark('strikethrough', '删除线'),
    setAlignLeft: align('left', '左对齐'),
    setAlignCenter: align('center', '居中对齐'),
    setAlignRight: align('right', '右对齐'),
    setAlignType: {
      tooltipText: '对齐',
      iconComponent: drawn(textIcons.right),
      // FormatBar calls this at each click on the button, when the panel closes as well as when it
      // opens. It reports the button itself; the chosen alignment is reported separately by
      // onSetAlign.
      onClick: () => onMenuClick?.('text-align', 'alignment'),
      menuActionComponent: () => (
        <AlignTypeSelector hasVertical={noteMode === 'flowchart'} onSetAlignTypeHandle={onSetAlign} />
      ),
    },
    setList: {
      tooltipText: '列表',
      iconComponent: drawn(textIcons.bulletedList),
      menuActionComponent: () => (
        <ListTypeSelector
          editor={editor}
          // The remark's bar, which has no mode, goes by the anchor alone.
          withinOneItem={noteMode !== undefined}
          onSetListTypeHandle={onSetListType}
        />
      ),
    },
    setFontsize: {
      tooltipText: '字体大小',
      iconComponent: size,
      placement: 'top',
      // The stepper stays beside the button with or without a panel. A step while the picker is
      // open closes it.
      beside: close => <FontsizeStepper size={size} onFontsizeChangeHandle={onSetFontSize(close)} />,
      // The picker is built with the size of the current render, so its mark is that of the text
      // at the selection.
      menuActionComponent: close => (
        <FontsizePicker size={size} onFontsizeChangeHandle={onSetFontSize(close)} />
      ),
    },
  } satisfies Record<string, Omit<MenuItem, 'id'>>;
}

/**
 * The object is checked with satisfies and not annotated, so its keys stay literal: an id in a
 * bar's list that has no item here fails to compile.
 */
export type MenuItemId = keyof ReturnType<typeof useMenuItems>;
