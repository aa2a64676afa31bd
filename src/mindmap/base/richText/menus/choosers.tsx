/*
 * The contents of the panels that open from the bar: lists, alignments and font sizes, and the
 * stepper that stands beside the size button. None of them changes the text; each hands the chosen
 * value to a callback of its owner. Lists and alignments go through Selector, which remembers the
 * mark itself, while the size picker draws Choices directly and takes its mark from the size it is
 * given.
 */
import { useState } from 'react';
import { Editor, Element, Path } from 'slate';
import { commonIcons } from '../../../../common/ui/icons/commonIcons';
import { Icon } from '../../../../common/ui/icons/Icon';
import { defineIcon, type IconSymbol, iconLines } from '../../../../common/ui/icons/iconSprite';
import { textIcons } from '../../../../common/ui/icons/textIcons';
import type { RichTextEditor } from '../RichTextEditor';
import classes from './formatBar.module.css';

interface Choice {
  value: string;
  title: string;
  icon?: IconSymbol;
}

/**
 * An undefined mark leaves all entries unmarked.
 */
interface ChoicesProps {
  choices: readonly Choice[];
  marked: string | undefined;
  onChoose: (value: string) => void;
}

function Choices({ choices, marked, onChoose }: ChoicesProps) {
  return (
    <div className={classes.choices}>
      {choices.map(({ value, title, icon }) => (
        <button
          key={value}
          type="button"
          className={classes.item}
          data-id={value}
          aria-pressed={value === marked}
          onClick={() => onChoose(value)}
        >
          {icon && <Icon icon={icon} size={18} />}
          <span className={classes.title}>{title}</span>
          <span className={classes.check}>
            {value === marked && <Icon icon={commonIcons.check} size={14} />}
          </span>
        </button>
      ))}
    </div>
  );
}

/** A click marks an entry, or takes its mark away. */
function Selector({ choices, marked: first, onChoose }: ChoicesProps) {
  // The given mark counts only when the panel is mounted; later changes of the prop are ignored.
  // FormatBar mounts a panel anew at each opening, so the mark is read afresh then.
  const [marked, setMarked] = useState(first);
  return (
    <Choices
      choices={choices}
      marked={marked}
      onChoose={value => {
        // Choosing the marked entry clears the mark, yet the value is still passed on, so that the
        // owner can toggle the format off.
        setMarked(value === marked ? undefined : value);
        onChoose(value);
      }}
    />
  );
}

const lists: Choice[] = [
  { value: 'bulleted-list', title: '无序列表', icon: textIcons.bulletedList },
  { value: 'numbered-list', title: '有序列表', icon: textIcons.numberedList },
];

/** The type of the outermost block at the selection's anchor; none when the selection must stay in one item and doesn't. */
function selectedBlockType(editor: RichTextEditor, withinOneItem: boolean): string | undefined {
  if (!editor.selection) return;
  const { anchor, focus } = editor.selection;
  // An anchor at [0, 1, 0] and a focus at [0, 2, 0] share only [0], one step, so they lie in two
  // items of a list and nothing is marked. Both within item [0, 1] share at least two steps.
  if (withinOneItem && Path.common(anchor.path, focus.path).length < 2) return;
  // The first step of the path is the top-level block, so for text in an item this is the list and
  // not the item. A paragraph's type matches no entry and leaves the panel unmarked.
  const block = editor.children[anchor.path[0]];
  return Element.isElement(block) ? block.type : undefined;
}

export function ListTypeSelector(props: {
  editor: RichTextEditor;
  withinOneItem: boolean;
  onSetListTypeHandle(type: string): void;
}) {
  return (
    <Selector
      choices={lists}
      marked={selectedBlockType(props.editor, props.withinOneItem)}
      onChoose={props.onSetListTypeHandle}
    />
  );
}

const alignments: Choice[] = [
  { value: 'right', title: '右对齐', icon: textIcons.right },
  { value: 'center', title: '居中对齐', icon: textIcons.center },
  { value: 'left', title: '左对齐', icon: textIcons.left },
];
const verticalAlignments: Choice[] = [
  {
    value: 'top',
    title: '顶端对齐',
    icon: defineIcon('mm-top', iconLines([4, 20, 4], [8, 16, 8], [8, 16, 12])),
  },
  {
    value: 'middle',
    title: '垂直居中对齐',
    icon: defineIcon('mm-middle', iconLines([8, 16, 8], [4, 20, 12], [8, 16, 16])),
  },
  {
    value: 'bottom',
    title: '底对齐',
    icon: defineIcon('mm-bottom', iconLines([8, 16, 12], [8, 16, 16], [4, 20, 20])),
  },
];

/**
 * The panel opens with no entry marked, whatever alignment the text has; a mark shows only what
 * was clicked since.
 */
export function AlignTypeSelector(props: {
  hasVertical?: boolean;
  onSetAlignTypeHandle(alignment: string): void;
}) {
  const choices = props.hasVertical ? [...alignments, ...verticalAlignments] : alignments;
  return <Selector choices={choices} marked={undefined} onChoose={props.onSetAlignTypeHandle} />;
}

/**
 * The smallest and the largest entry are also the limits of the stepper, so a change here moves
 * them too.
 */
const sizes = [12, 14, 16, 18, 24, 30, 36, 48, 64];

/**
 * A mark of "16px" is cut to "16" and read as 16. Without a size mark the empty string gives NaN,
 * and 14 takes its place.
 */
export const fontSizeOf = (editor: RichTextEditor): number =>
  Number.parseInt(Editor.marks(editor)?.fontSize?.slice(0, 2) ?? '', 10) || 14;

interface FontsizeProps {
  size: number;
  onFontsizeChangeHandle(size: number): void;
}

/**
 * A size reached by stepping, such as 17, is not in the list, so no entry is marked then.
 */
export function FontsizePicker({ size, onFontsizeChangeHandle }: FontsizeProps) {
  return (
    <Choices
      choices={sizes.map(String).map(value => ({ value, title: value }))}
      marked={String(size)}
      onChoose={value => onFontsizeChangeHandle(Number(value))}
    />
  );
}

/**
 * The keys are the differences 1 and -1 and not the sizes, so React keeps the same two buttons as
 * the size changes. At 12 the lower one is disabled, since 11 is below the smallest size.
 */
export function FontsizeStepper({ size, onFontsizeChangeHandle }: FontsizeProps) {
  return (
    <span className={classes.stepper}>
      {[size + 1, size - 1].map(next => (
        <button
          key={next - size}
          type="button"
          aria-label={next > size ? '+' : '−'}
          disabled={next < Math.min(...sizes) || next > Math.max(...sizes)}
          onClick={() => onFontsizeChangeHandle(next)}
        >
          <Icon icon={commonIcons.chevronDown} size={12} />
        </button>
      ))}
    </span>
  );
}
