/*
 * Takes comment actions by name, passes them to the functions of `commenting`, and lays out the
 * markers and the column again after those that succeed and change the layout. `execCommand` fills
 * in the default action and does the layout, `run` picks the function, and `queryCommandEnabled`
 * tells separately whether an action is possible now. The menu's entries come back through
 * `editor.execCommand`, so they get the same layout step.
 */
import { SingleCommand } from '../base/plugins/SingleCommand';
import * as commenting from './commenting';
import { layOut } from './commentLayout';
import { presentCommentMenu } from './commentMenu';
import { isDraft } from './threads';

export interface CommentRequest {
  action?: string;
  threadId?: string;
  id?: string;
  /** In comment markup. */
  text?: string;
  x?: number;
  y?: number;
}

const needNoUser = ['collapse', 'highlight', 'openarchive'];
/**
 * `init` is in neither this list nor `needNoUser`, so it needs both a user and selected text.
 */
const needNoSelection = [...needNoUser, ...'insert edit remove resolve reopen canceledit menu'.split(' ')];
const changeLayout = 'collapse highlight reopen remove resolve insert init'.split(' ');

/** A host may name a thread by a number. */
const asText = (value: unknown) => (value === undefined || value === null ? undefined : String(value));

/** All that a person does with comment threads. */
export class Comment extends SingleCommand {
  override readonly activeOnUneditableFields = true;

  constructor() {
    super('Comment', 'comment');
  }

  override execCommand(_: string, request?: CommentRequest | null): boolean {
    const { context, field } = this.editor!;
    const action = request?.action || 'init';
    const isDone = this.run(action, request ?? {});
    if (isDone && changeLayout.includes(action)) layOut(context.commenting, field);
    return isDone;
  }

  private run(action: string, request: CommentRequest): boolean {
    const editor = this.editor!;
    const state = editor.context.commenting;
    const shared = commenting.sharedComments(editor);
    // A missing `id` becomes an empty string, while a missing `threadId` or `text` stays
    // undefined. A thread named 12 becomes '12', and 0 is kept as '0'.
    const [id = '', threadId, text] = [request.id, request.threadId, request.text].map(asText);
    // Without the shared comments each action fails, even one that doesn't use them, such as
    // `collapse`.
    if (!shared) return false;
    switch (action) {
      case 'init':
        // Set before the draft is begun: `CommentListener` ignores selection changes while this is
        // true and resets it in a timeout.
        state.skipSelection = true;
        return commenting.init(editor);
      case 'insert':
        return commenting.insert(state, shared, { threadId, text });
      case 'edit':
        return commenting.edit(state, shared, { id, text });
      case 'remove':
        return commenting.remove(state, shared, { id, editor });
      case 'resolve':
        return commenting.resolve(state, shared, { threadId });
      case 'reopen':
        return commenting.reopen(state, shared, { threadId });
      case 'highlight':
        return commenting.highlight(editor, threadId);
      case 'canceledit':
        return commenting.setEditing(editor, id, false);
      case 'menu':
        // A coordinate that is missing or isn't a number becomes 0.
        presentCommentMenu(
          { x: Number(request.x) || 0, y: Number(request.y) || 0 },
          {
            // Only the active thread's comments are edited.
            edit: () => {
              // A reply is highlighted through its parent, whose id is the thread's; a comment
              // without a parent names the thread itself.
              const { parentId } = state.comments[id] ?? {};
              editor.execCommand('comment', { action: 'highlight', threadId: parentId ?? id });
              commenting.setEditing(editor, id, true);
            },
            remove: () => editor.execCommand('comment', { action: 'remove', id }),
          },
        );
        return true;
      case 'collapse':
        return commenting.highlight(editor, undefined, true);
      case 'openarchive':
        commenting.openArchive(editor);
        return true;
      default:
        return false;
    }
  }

  override queryCommandEnabled(_: string, request?: CommentRequest | null): boolean {
    const editor = this.editor!;
    const { user, archive, threads } = editor.context.commenting.ui;
    const action = request?.action || 'init';
    // The archive itself locks the note for as long as it is open.
    const isFromArchive = archive && action === 'reopen' && !editor.realtime?.isLocked;
    // Read-only stops even `collapse` and `highlight`; the one exception is `reopen` while the
    // archive is open and realtime isn't locked.
    if (editor.readOnly && !isFromArchive) return false;
    if (!user && !needNoUser.includes(action)) return false;
    if (needNoSelection.includes(action)) return true;
    // Of the known actions only `init` gets this far. It needs a selection that isn't collapsed,
    // lies within the note, and finds no draft still open.
    const range = editor.getRange();
    return (
      range?.collapsed === false &&
      editor.field.contains(range.commonAncestorContainer) &&
      !threads?.some(isDraft)
    );
  }
}
