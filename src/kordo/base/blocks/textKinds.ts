import { EventLabel } from '../../../common/analytics/vocabulary';
import type { IconSymbol } from '../../../common/ui/icons/iconSprite';
import { editorIcons as icons } from '../widgets/editorIcons';
import { type BoxKind, boxKinds } from './boxKinds';

/** A kind of block that holds text, and that others of these can be turned into. */
export interface TextKind {
  /** A node type, or `h1` to `h3`. */
  readonly name: string;
  readonly icon: IconSymbol;
  /** The keys of its name in the toolbar and in the menus of blocks. */
  readonly title: string;
  readonly menuText: string;
  /** What the toolbar runs. */
  readonly command: string;
  readonly labels: { convertMenu: string; toolbar: string };
}

const kind = (
  name: string,
  icon: IconSymbol,
  title: string,
  command: string,
  convertMenu: string,
  toolbar: string,
): TextKind => ({
  name,
  icon,
  title,
  menuText: `convert menu ${name === 'p' ? 'text' : name}`,
  command,
  labels: { convertMenu, toolbar },
});

const ofBox = ({ type, icon, title, labels }: BoxKind): TextKind =>
  kind(type, icon, title, type, labels.convertMenu, labels.toolbar);

const text = kind(
  'p',
  icons.text,
  'SelectMenu.Text',
  'heading',
  'change_to_text',
  EventLabel.TopbarClickHeadings,
);

const headings = ([1, 2, 3] as const).map(level =>
  kind(
    `h${level}`,
    icons[`heading${level}`],
    `SelectMenu.Heading${level}`,
    'heading',
    `change_to_title_${level}`,
    EventLabel.TopbarClickHeadings,
  ),
);

const lists = [
  kind(
    'ul',
    icons.bulletedList,
    'SelectMenu.BulletedList',
    'insertunorderedlist',
    'change_to_bulleted_list',
    EventLabel.TopbarClickBulletedList,
  ),
  kind(
    'ol',
    icons.numberedList,
    'SelectMenu.NumberedList',
    'insertorderedlist',
    'change_to_numbered_list',
    EventLabel.TopbarClickNumberedList,
  ),
  kind(
    'todolist',
    icons.todoList,
    'SelectMenu.ToDoList',
    'inserttodolist',
    'change_to_todolist',
    EventLabel.TopbarClickTodoList,
  ),
];

const code = kind(
  'codeblock',
  icons.codeBlock,
  'Code Block',
  'codeblock',
  'change_to_code_block',
  EventLabel.ChangeToCodeBlock,
);

const boxes = () => boxKinds().map(ofBox);

/** Each menu has an order of its own. */
export const textKinds = {
  blockMenu: () => [text, ...headings, ...boxes(), ...lists, code],
  codeMenu: () => [text, ...headings, ...lists, ...boxes().reverse(), code],
  toolbar: () => [...headings, text, ...lists, ...boxes().reverse(), code],
};

export const textKindOf = (name: string): TextKind =>
  textKinds.blockMenu().find(one => one.name === name) ?? text;
