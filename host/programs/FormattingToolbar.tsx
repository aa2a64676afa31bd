/*
 * Turns a table of buttons into the props of the plain `Toolbar`. A button with a command's name
 * runs it through `host.VQ.execCommand` and takes its pressed and disabled looks from `state`; one
 * with a function calls it with the host and has neither look. A press changes no look by itself:
 * that waits for the next `state` from outside.
 */
import type { IconSymbol } from '../../src/common/ui/icons/iconSprite';
import { textIcons } from '../../src/common/ui/icons/textIcons';
import type { CommandName } from '../../src/kordo/base/commands/commandNames';
import type { StyleState } from '../../src/kordo/base/store/slices/toolbar/styleState';
import { editorIcons } from '../../src/kordo/base/widgets/editorIcons';
import type { EditorHost } from './editorHost';
import { askAI, editLink, pickFile } from './insertions';
import { Toolbar } from './Toolbar';

/**
 * The name does more than label the button: `without` filters by it and `Toolbar` uses it as the
 * React key, so it must be unique. The value goes along with a command's name only; a function
 * gets nothing but the host.
 */
type Button = [
  icon: IconSymbol,
  name: string,
  command: CommandName | ((host: EditorHost) => unknown),
  value?: unknown,
];

const buttons: Button[] = [
  [textIcons.undo, 'Undo', 'undo'],
  [textIcons.redo, 'Redo', 'redo'],
  [textIcons.ai, 'Write with AI', askAI],
  [editorIcons.image, 'Picture', host => pickFile(host, 'image/*')],
  [editorIcons.attachment, 'File', host => pickFile(host)],
  [editorIcons.link, 'Link', editLink],
  [textIcons.bold, 'Bold', 'bold'],
  [textIcons.italic, 'Italic', 'italic'],
  [textIcons.underline, 'Underline', 'underline'],
  [textIcons.strikethrough, 'Strikethrough', 'strikethrough'],
  [editorIcons.heading1, 'Heading 1', 'heading', 'h1'],
  [editorIcons.heading2, 'Heading 2', 'heading', 'h2'],
  [textIcons.bulletedList, 'Bulleted list', 'insertunorderedlist'],
  [textIcons.numberedList, 'Numbered list', 'insertorderedlist'],
  [editorIcons.todoList, 'Check list', 'inserttodolist'],
  [editorIcons.checkbox, 'Check box', 'inserttodo'],
  [editorIcons.quote, 'Quote', 'blockquote'],
  [editorIcons.codeBlock, 'Code block', 'codeblock'],
  [editorIcons.callout, 'Callout', 'callout'],
  [editorIcons.table, 'Table', 'inserttable', { rows: 3, columns: 3 }],
  [editorIcons.rule, 'Divider', 'inserthorizontalrule'],
  [textIcons.left, 'Align left', 'justifyleft'],
  [textIcons.center, 'Align centre', 'justifycenter'],
  [editorIcons.outdent, 'Outdent', 'outdent'],
  [editorIcons.indent, 'Indent', 'indent'],
];

interface FormattingToolbarProps {
  state?: Partial<StyleState>;
  host: EditorHost;
  /** Names of the buttons that this editor has no command for. */
  without?: string[];
}

/** Follows what the page says of the caret. */
export function FormattingToolbar({ state, host, without = [] }: FormattingToolbarProps) {
  // Before any state has come, the defaults leave the command buttons unpressed and enabled.
  const { state: pressed = {}, value = {}, enabled = {} } = state ?? {};
  const shown = buttons.filter(([, name]) => !without.includes(name));
  // Both headings share one command, so the value tells them apart: with `value.heading` at 'h2',
  // Heading 2 is pressed and Heading 1 is not. Only an explicit false disables a button; a command
  // that `enabled` doesn't mention stays usable.
  return (
    <Toolbar
      name="Formatting"
      buttons={shown.map(([icon, name, command, argument]) =>
        typeof command === 'function'
          ? { icon, name, run: () => command(host) }
          : {
              ...{ icon, name, run: () => host.VQ.execCommand(command, argument) },
              pressed: command === 'heading' ? value.heading === argument : Boolean(pressed[command]),
              disabled: enabled[command] === false,
            },
      )}
    />
  );
}
