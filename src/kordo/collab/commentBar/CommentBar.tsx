import { type MouseEvent, type RefObject, useEffect, useRef, useState } from 'react';
import { commonIcons } from '../../../common/ui/icons/commonIcons';
import { Icon } from '../../../common/ui/icons/Icon';
import { getEditorInstance } from '../../base/editor/editorInstance';
import { pluginKeys } from '../../base/editor/pluginKeys';
import { useCanWrite } from '../../base/editor/useCanWrite';
import { navBarWidth } from '../../base/geometry/noteLayout';
import { kordoL10n } from '../../base/l10n/localizer';
import { foldCommentNavBar, setCommentYSelectionData } from '../../base/store/actions';
import { dispatchToStore, editorStore } from '../../base/store/editorStore';
import { useStoreValue } from '../../base/store/useStoreValue';
import { usePanelEdges } from '../../base/widgets/sheet/useShownPart';
import { isUnplaced } from '../../base/writer/beginAt';
import { leaveText } from '../../base/writer/leaveSelection';
import { ThreadStatus } from '../comments/commentStatus';
import type { ThreadInfo } from '../comments/threadRecords';
import { CommentEditor } from './CommentEditor';
import classes from './commentBar.module.css';
import { isAnswered, useDrafts } from './drafts';
import { quoteLabel } from './quoteLabel';
import { sendComment } from './sendComment';
import { ThreadCard } from './ThreadCard';

const endWriting = () => dispatchToStore(setCommentYSelectionData(null));

/** What is written in the note next isn't meant to replace what the comment would have been about. */
function giveUp(): void {
  const view = getEditorInstance()?.view;
  if (view && !view.state.selection.empty)
    view.dispatch(leaveText(view.state.tr).setMeta(pluginKeys.comment, { ignoreSelectionChange: true }));
  endWriting();
}

function close({ detail }: MouseEvent): void {
  if (editorStore.getState().commentNavBar.ySelection) giveUp();
  dispatchToStore(foldCommentNavBar());
  const view = getEditorInstance()?.view;
  // Who has only read the note so far reads on, and the space bar scrolls.
  if (view && (detail === 0 || !isUnplaced(view.state))) view.focus();
}

/** Somebody may resolve a thread, or delete its words, under the hands of one who is answering it. */
function useShownThreads(): ThreadInfo[] {
  const open: ThreadInfo[] = useStoreValue(state => state.commentNavBar.comments.unresolved) ?? [];
  useDrafts();
  const [shown, setShown] = useState(open);
  const isOpen = ({ guid }: ThreadInfo) => open.some(thread => thread.guid === guid);
  // In the order in which they came: a card that changes its place ends the word that is composed in it.
  const begun = ({ comments }: ThreadInfo) => comments?.[0]?.createTime || 0;
  const now = [...open, ...shown.filter(thread => !isOpen(thread) && isAnswered(thread))];
  now.sort((a, b) => begun(a) - begun(b));
  if (now.length !== shown.length || now.some((thread, i) => thread !== shown[i])) setShown(now);
  return now;
}

/** One that the user is answering still stands among those that are shown. */
function useResolvedThreads(shown: readonly ThreadInfo[]): ThreadInfo[] {
  const undeleted: ThreadInfo[] = useStoreValue(state => state.commentNavBar.comments.undeleted) ?? [];
  return undeleted.filter(
    ({ guid, status }) => status === ThreadStatus.RESOLVED && !shown.some(thread => thread.guid === guid),
  );
}

/** What is resolved can still be read, and opened again: the last press may have been a slip. */
function ResolvedThreads({ active, resolved }: { active: readonly string[]; resolved: ThreadInfo[] }) {
  const [isOpen, setOpen] = useState(false);
  return (
    <li>
      <button
        type="button"
        className={classes.resolved}
        aria-expanded={isOpen}
        onClick={() => setOpen(!isOpen)}
      >
        {`${kordoL10n.t('Comment resolved')} (${resolved.length})`}
      </button>
      {isOpen && (
        <ul className={classes.threads}>
          {resolved.map(thread => (
            <ThreadCard
              key={thread.guid}
              thread={thread}
              isActive={active.includes(thread.guid)}
              isResolved
            />
          ))}
        </ul>
      )}
    </li>
  );
}

/** Where the note keeps no room for the bar, a press on the text takes it away. */
function useWayOut(bar: RefObject<HTMLElement | null>): void {
  useEffect(() => {
    const note = getEditorInstance()?.view.dom;
    const onPress = () => {
      if (!note || !bar.current) return;
      const end = note.getBoundingClientRect().right - Number.parseFloat(getComputedStyle(note).paddingRight);
      if (end > bar.current.getBoundingClientRect().left) dispatchToStore(foldCommentNavBar());
    };
    note?.addEventListener('pointerdown', onPress);
    return () => note?.removeEventListener('pointerdown', onPress);
  }, [bar]);
}

/** Of the words that the last new comment is about. Its field takes the focus once, not when the bar shows it again. */
let begunRange: readonly number[] | undefined;

function Bar() {
  const threads = useShownThreads();
  const resolved = useResolvedThreads(threads);
  const bar = useRef<HTMLElement>(null);
  useWayOut(bar);
  const active = useStoreValue(state => state.commentNavBar.activeThreadIds) ?? [];
  const isEditable = useCanWrite();
  const selection = useStoreValue(state => state.commentNavBar.ySelection);
  const isBegun = isEditable && !!selection;
  useEffect(() => {
    begunRange = selection?.range;
  }, [selection]);
  const isOutlineOpen = useStoreValue(state => !state.tableContentNavBar.folded);
  const list = useRef<HTMLUListElement>(null);
  const edges = usePanelEdges();

  const [first] = active;
  useEffect(() => {
    if (first) list.current?.querySelector('[aria-current]')?.scrollIntoView({ block: 'nearest' });
  }, [first]);
  // Both have the same place; the one that opens last gets it.
  const wasOpen = useRef(isOutlineOpen);
  useEffect(() => {
    if (isOutlineOpen && !wasOpen.current) dispatchToStore(foldCommentNavBar());
    wasOpen.current = isOutlineOpen;
  }, [isOutlineOpen]);

  return (
    <aside
      ref={bar}
      className={classes.bar}
      style={{ ...edges, width: navBarWidth }}
      aria-label={kordoL10n.t('Comment title')}
    >
      <header className={classes.header}>
        <h2>{kordoL10n.t('Comment title')}</h2>
        <button type="button" className={classes.tool} aria-label={kordoL10n.t('ai close')} onClick={close}>
          <Icon icon={commonIcons.close} size={16} />
        </button>
      </header>
      <ul ref={list} className={classes.list}>
        {selection && (
          <li className={classes.thread} aria-current="true" hidden={!isEditable}>
            <span className={classes.quote}>{quoteLabel(selection.quote.type, selection.quote.text)}</span>
            <CommentEditor
              key={selection.range.join()}
              draftKey="new thread"
              autoFocus={selection.range !== begunRange && selection.range}
              placeholder={kordoL10n.t('Comment write')}
              onCancel={giveUp}
              onSend={(text, atMentionUsers) => {
                const { view } = getEditorInstance()!;
                const { to } = leaveText(view.state.tr).selection;
                const refusal = sendComment('addThread', { ...selection, text, atMentionUsers });
                if (refusal) return refusal;
                // The thread that has just been shown stays so.
                view.dispatch(
                  leaveText(view.state.tr, to).setMeta(pluginKeys.comment, { ignoreSelectionChange: true }),
                );
                endWriting();
              }}
            />
          </li>
        )}
        {threads.map(thread => (
          <ThreadCard key={thread.guid} thread={thread} isActive={active.includes(thread.guid)} />
        ))}
        {resolved.length > 0 && <ResolvedThreads active={active} resolved={resolved} />}
      </ul>
      {!threads.length && !resolved.length && !isBegun && (
        <p className={classes.none}>{kordoL10n.t(isEditable ? 'Comment none' : 'Comment none to read')}</p>
      )}
    </aside>
  );
}

/** The comments of a shared note beside it, on desktop clients. */
export function CommentBar() {
  return !useStoreValue(state => state.commentNavBar.folded) && <Bar />;
}
