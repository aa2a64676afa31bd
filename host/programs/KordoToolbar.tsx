/*
 * Draws a formatting bar of text signs and sends each press to the page as an `execCommand` call.
 * `KordoToolbar` shows it with the table below, for mobile clients only, while the exported
 * `FormattingToolbar` draws whatever table it is given and doesn't look at the client. How a
 * button looks follows from the `state` passed in, not from the press.
 */
import type { HostContext, HostSettings } from './program';

/**
 * Only these two values count as mobile; with any other client `KordoToolbar` renders nothing.
 */
export const isMobile = ({ client }: HostSettings) => client === 'android' || client === 'ios';

interface StyleState {
  state?: Record<string, boolean>;
  value?: Record<string, unknown>;
  enabled?: Record<string, boolean>;
}

/** Command, what the button shows, its name, and the command's value. */
export type FormattingButton = [command: string, sign: string, name: string, value?: unknown];

/**
 * Names serve as React keys and must differ; commands may repeat, as 'heading' does for 'h1' and
 * 'h2'. The order here is the order on the screen.
 */
const buttons: FormattingButton[] = [
  ['undo', '↶', 'Undo'],
  ['redo', '↷', 'Redo'],
  ['bold', 'B', 'Bold'],
  ['italic', 'I', 'Italic'],
  ['underline', 'U', 'Underline'],
  ['strikethrough', 'S', 'Strikethrough'],
  ['heading', 'H1', 'Heading 1', 'h1'],
  ['heading', 'H2', 'Heading 2', 'h2'],
  ['insertunorderedlist', '•', 'Bulleted list'],
  ['insertorderedlist', '1.', 'Numbered list'],
  ['inserttodolist', '☑', 'Check list'],
  ['blockquote', '❝', 'Quote'],
  ['codeblock', '</>', 'Code block'],
  ['callout', '❕', 'Callout'],
  ['inserttable', '▦', 'Table', { rows: 3, columns: 3 }],
  ['inserthorizontalrule', '—', 'Divider'],
  ['justifyleft', '⇤', 'Align left'],
  ['justifycenter', '↔', 'Align centre'],
  ['outdent', '⇠', 'Outdent'],
  ['indent', '⇢', 'Indent'],
];

interface ToolbarProps {
  state: StyleState;
  host: HostContext;
}

export function KordoToolbar(props: ToolbarProps) {
  // Desktop clients have the page's own bar at the top.
  return isMobile(props.host.settings) ? <FormattingToolbar {...props} buttons={buttons} /> : null;
}

/** The formatting bar that the native app draws; it follows what the page says of the caret. */
export function FormattingToolbar({ state, host, buttons }: ToolbarProps & { buttons: FormattingButton[] }) {
  // Copes with a missing state as well as with missing parts of it. With `enabled` as `{ undo:
  // false }`, Undo is disabled and the other buttons stay usable.
  const { state: pressed = {}, value = {}, enabled = {} } = state ?? {};
  return (
    <div className="toolbar" role="toolbar" aria-label="Formatting">
      {buttons.map(([command, sign, name, argument]) => (
        <button
          key={name}
          type="button"
          className={`sign-${command}`}
          title={name}
          aria-label={name}
          aria-pressed={command === 'heading' ? value.heading === argument : Boolean(pressed[command])}
          disabled={enabled[command] === false}
          onPointerDown={event => event.preventDefault()}
          onClick={() => host.call('execCommand', command, argument)}
        >
          {sign}
        </button>
      ))}
    </div>
  );
}
