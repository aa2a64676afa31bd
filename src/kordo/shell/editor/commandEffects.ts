import { type CommandName, formatNames } from '../../base/commands/commandNames';

/** What the editor has to know of a command before it runs: which ones are of a kind. */
const named = (...names: CommandName[]): ReadonlySet<string> => new Set(names);

/** Queries by which the host saves the note, or asks whether it should. */
export const readsNote = named(
  'content',
  'title',
  'changes',
  'changes.v2',
  'plainContent',
  'summary',
  'stats',
);

/** The host hands over what belongs to the note, whoever may write in it. */
export const handsOver = named('content', 'printmode', 'rtecontent');

/** The same for what goes into the text. An older version on show would take it along when it goes. */
export const handsIntoText = named(
  'resources',
  'tovrasil',
  'updatepagenum',
  'updateWemeetBlock',
  'deletedatetask',
);

/** Opens a form to write with. */
export const asksToWrite = named('baidumap', 'bookmark', 'createlink', 'mathblock', 'onlinevideo');

/** Formats words or lines. */
export const formats = named(
  ...formatNames,
  'heading',
  'lineheight',
  'justifyleft',
  'justifycenter',
  'justifyright',
  'justifyfull',
  'indent',
  'outdent',
  'insertorderedlist',
  'insertunorderedlist',
  'inserttodolist',
  'inserttodo',
  'blockquote',
  'callout',
  'codeblock',
);

/** Lets the assistant write. */
export const asksAssistant = named('aiContinue', 'aiInsertResult', 'aiRequest');

const inserts = named(
  'paste',
  'inserttable',
  'insertsmarttable',
  'inserthorizontalrule',
  'insertEmptyBlockToTop',
  'insertBaiduPanContent',
);

/** These also change or remove what is there, as their value says. */
const mayInsert = named('baidumap', 'bookmark', 'mathblock', 'resources');

/** Whether the command puts something into the note, rather than changing what is there. */
export const putsIn = (name: string, value: unknown): boolean =>
  inserts.has(name) ||
  (mayInsert.has(name) &&
    [value as { action?: string; type?: string } | undefined]
      .flat()
      .every(part => (part?.action ?? part?.type ?? 'insert') === 'insert'));
