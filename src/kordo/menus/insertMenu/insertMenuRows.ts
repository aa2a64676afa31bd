/*
 * Lists what the insert menu offers, narrows it to what was typed and carries out the chosen row.
 * The groups are built anew for each search, partly from fixed rows and partly from the registered
 * box kinds. A row stays if its words fit and the editor can run its command at the caret. Running
 * a row executes its command or asks for a file, in some cases after making room below the current
 * line.
 */
import type { IconSymbol } from '../../../common/ui/icons/iconSprite';
import { type BoxKind, boxKinds } from '../../base/blocks/boxKinds';
import { getEditorInstance } from '../../base/editor/editorInstance';
import { kordoL10n } from '../../base/l10n/localizer';
import { askForFile } from '../../base/resources/askForFile';
import { editorIcons as icons } from '../../base/widgets/editorIcons';
import { placeInsertBlock } from './placeInsertBlock';

/**
 * A row works through its command or its file request; one with neither would show in the menu and
 * do nothing.
 */
export interface InsertRow {
  /** The key of its text. */
  title: string;
  icon: IconSymbol;
  /** For the analytics of what is inserted. */
  label: string;
  /**
   * Given to the editor twice with the same value: to ask whether the row can be offered, and to
   * insert the block.
   */
  command?: string;
  value?: unknown;
  /** What the host is asked for. */
  file?: Parameters<typeof askForFile>[0];
  /** Goes into the line at the caret. */
  isInline?: boolean;
  /** Words that find the row in any language. */
  words?: string;
  /** The key of its hint, where that doesn't follow from its title. */
  hint?: string;
}

export interface InsertGroup {
  /**
   * The key of the heading's text, and also what boxRows matches box kinds against, so the
   * spelling must be the same in both.
   */
  title: string;
  rows: readonly InsertRow[];
}

/**
 * heading(2) gives the title "Heading 2" and the value "h2", and can be found by "h2" or "title"
 * in any language.
 */
const heading = (level: 1 | 2 | 3): InsertRow => ({
  title: `Heading ${level}`,
  icon: icons[`heading${level}`],
  label: `insert_block_title_${level}`,
  command: 'heading',
  value: `h${level}`,
  words: `h${level} title`,
});

/**
 * The site's name makes both the title and, in lower case, the video type. A further site shows a
 * hint only if its full title is added to titlesWithHints.
 */
const siteVideo = (site: string): InsertRow => ({
  title: `${site} Video`,
  icon: icons.video,
  label: 'insert_online_video_block_video',
  command: 'onlinevideo',
  value: { videoType: site.toLowerCase() },
  words: 'video',
});

/**
 * Rows for the box kinds that name this group. A kind whose group is never asked for below does
 * not appear in the menu.
 */
const boxRows = (group: BoxKind['insert']['group']): InsertRow[] =>
  boxKinds()
    .filter(({ insert }) => insert.group === group)
    .map(({ type, title, icon, labels, insert: { hint, words } }) => ({
      title,
      icon,
      label: labels.insertMenu,
      command: type,
      hint,
      words,
    }));

/**
 * Groups and rows are shown, and walked by the arrow keys, in this order. Each call creates new
 * row objects, so rows may be compared by identity only within one result. Titles serve as React
 * keys: they must differ between groups, and between the rows of a group.
 */
const insertGroups = (): InsertGroup[] => [
  {
    title: 'basic block',
    rows: [
      {
        title: 'Normal text',
        icon: icons.text,
        label: 'insert_block_text',
        command: 'heading',
        value: 'p',
        words: 'p paragraph',
      },
      heading(1),
      heading(2),
      heading(3),
      {
        title: 'Bulleted list',
        icon: icons.bulletedList,
        label: 'insert_block_bulleted_list',
        command: 'insertunorderedlist',
        words: 'ul',
      },
      {
        title: 'Numbered list',
        icon: icons.numberedList,
        label: 'insert_block_numbered_list',
        command: 'insertorderedlist',
        words: 'ol 1',
      },
      {
        title: 'Todo list',
        icon: icons.todoList,
        label: 'insert_block_todo_list',
        command: 'inserttodolist',
        words: 'check task',
      },
      {
        title: 'Todo',
        icon: icons.checkbox,
        label: 'insert_block_checkbox',
        command: 'inserttodo',
        isInline: true,
        words: 'todo',
      },
      ...boxRows('basic block'),
      {
        title: 'Horizontal Rule',
        icon: icons.rule,
        label: 'insert_block_divider',
        command: 'inserthorizontalrule',
        words: 'hr line rule',
      },
    ],
  },
  {
    title: 'Advanced Block',
    rows: [
      ...boxRows('Advanced Block'),
      { title: 'Code Block', icon: icons.codeBlock, label: 'insert_block_code', command: 'codeblock' },
      { title: 'Table', icon: icons.table, label: 'insert_block_table', command: 'inserttable' },
      {
        title: 'Smart Table',
        icon: icons.smartTable,
        label: 'insert_block_smarttable',
        command: 'insertsmarttable',
      },
      {
        title: 'Math Block',
        icon: icons.formula,
        label: 'insert_block_code',
        command: 'mathblock',
        words: 'latex formula',
      },
      { title: 'Web Bookmark', icon: icons.link, label: 'insert_block_bookmark', command: 'bookmark' },
    ],
  },
  {
    title: 'Rich-Media Block',
    rows: [
      {
        title: 'Photo',
        icon: icons.image,
        label: 'insert_block_picture',
        file: { accept: 'image/*' },
        words: 'picture photo',
      },
      {
        title: 'Audio & Recording',
        icon: icons.audio,
        label: 'insert_block_audio',
        file: { accept: 'audio/*' },
        words: 'sound music',
        hint: 'Audio & Recordin Preview',
      },
      {
        title: 'Video',
        icon: icons.video,
        label: 'insert_block_video',
        file: { accept: 'video/*' },
        words: 'film',
      },
      {
        title: 'Attachment',
        icon: icons.attachment,
        label: 'insert_block_attachment',
        file: {},
        words: 'file',
      },
      {
        title: 'From Library',
        icon: icons.library,
        label: 'insert_block_from_library',
        file: { library: true },
      },
    ],
  },
  {
    title: 'Third-Party Block',
    rows: [
      siteVideo('Tencent'),
      siteVideo('Bilibili'),
      siteVideo('Sohu'),
      { title: 'Map', icon: icons.map, label: 'embed_baidumap', command: 'baidumap' },
    ],
  },
  {
    title: 'Inline Block',
    rows: [
      { title: 'Date', icon: icons.date, label: 'insert_block_task', command: 'date', isInline: true },
      {
        title: 'Inline Code',
        icon: icons.inlineCode,
        label: 'insert_block_inlinecode',
        command: 'code',
        isInline: true,
      },
    ],
  },
];

/**
 * Rows whose hint is found under their title followed by " Preview". A row with a hint key of its
 * own needs no entry here.
 */
const titlesWithHints = [
  'Code Block',
  'Math Block',
  'Web Bookmark',
  'Photo',
  'Video',
  'Attachment',
  'From Library',
  'Date',
  'Tencent Video',
  'Bilibili Video',
  'Sohu Video',
  'Map',
];
/**
 * The row's own key comes first, then the list: "Photo" leads to "Photo Preview". A row with
 * neither, such as "Table", gives undefined and is drawn without a hint.
 */
export const hintOf = ({ title, hint }: InsertRow): string | undefined => {
  if (hint) return kordoL10n.t(hint);
  return titlesWithHints.includes(title) ? kordoL10n.t(`${title} Preview`) : undefined;
};

/** What was typed begins a word, or stands anywhere in a text that is written without spaces. */
function fits(row: InsertRow, typed: string): boolean {
  const title = kordoL10n.t(row.title).toLowerCase();
  // The leading space lets the first word match like the others, since a hit must follow a space:
  // "h2" finds the second heading through its extra words, but "ading" finds nothing. An empty
  // search is a single space, which every row contains, so the whole menu shows.
  const text = ` ${title} ${row.title} ${row.words ?? ''}`.toLowerCase();
  // Text with a character above U+024F, such as Chinese, may also match in the middle of the
  // translated title. The English title and the extra words are left out of that second test.
  return text.includes(` ${typed}`) || (/[^\0-\u024f]/.test(typed) && title.includes(typed));
}

/** The rows that fit what was typed and can be inserted where the caret stands. */
export function matchingGroups(key: string): InsertGroup[] {
  // Takes off one trigger character and evens out spaces and case: "/H2" becomes "h2", and "/"
  // alone becomes the empty search.
  const typed = key
    .replace(/^[/、]/, '')
    .trim()
    .toLowerCase();
  // Rows that ask for a file have no command and are not held back here. Without an editor the
  // answer is undefined, so the rows with a command drop out.
  const isPossible = ({ command, value }: InsertRow) =>
    !command || getEditorInstance()?.queryCommandEnabled(command, value);
  // The text is tested first, so the editor is asked only about rows that fit. Empty groups are
  // removed, which the menu relies on when Left or Right goes to a group's first row.
  return insertGroups()
    .map(({ title, rows }) => ({ title, rows: rows.filter(row => fits(row, typed) && isPossible(row)) }))
    .filter(({ rows }) => rows.length);
}

/** Inserts the row's block. The toolbar's button adds it below a line that is written on. */
export function runRow({ command, value, file, isInline }: InsertRow, belowText = false): void {
  const editor = getEditorInstance();
  // An empty line is used as it is, and inline rows stay in the line at the caret. Rows without a
  // command skip this step too, even from the toolbar.
  if (belowText && command && !isInline && editor?.view.state.selection.$from.parent.content.size) {
    // Has to come before execCommand, which works on the selection that it finds.
    placeInsertBlock(editor.view, true);
  }
  if (command) editor?.execCommand(command, value);
  // An empty request, as the attachment row has, still counts as one, because an empty object is
  // truthy.
  if (file) askForFile(file);
}
