/*
 * Shows the assistant's panel at a kept place in the note while the store says it is open. Status,
 * pages and the stop alert come from the store, while typing, asking and stopping go through one
 * PopoverSession made when the panel mounts. The place is measured first: until it is known
 * nothing is drawn, and the effects that focus, scroll and make room wait for it. Escape, the
 * close button, the header's back button and a press in the note all end in leave, which asks
 * first when an answer is there or on its way.
 */
import type { EditorView } from 'prosemirror-view';
import {
  type RefObject,
  useEffect,
  useEffectEvent,
  useImperativeHandle,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from 'react';
import { isInputMethodKey } from '../../../common/dom/inputMethod';
import { shownBottom } from '../../../common/dom/shownPart';
import { useOpenEdit } from '../../../common/note/useNote';
import { commonIcons } from '../../../common/ui/icons/commonIcons';
import { Icon } from '../../../common/ui/icons/Icon';
import { keepRange } from '../../base/document/keptRanges';
import { getEditorInstance } from '../../base/editor/editorInstance';
import { noteHeader } from '../../base/editor/noteHeader';
import { noteLives } from '../../base/editor/noteLives';
import { scrollingWindow } from '../../base/geometry/scrollingWindow';
import { kordoL10n } from '../../base/l10n/localizer';
import {
  hideAIPopover,
  hideSelectMenu,
  updateAIPopover,
  updateAIPopoverAlert,
  updateAIPopoverLike,
} from '../../base/store/actions';
import { dispatchToStore, editorStore } from '../../base/store/editorStore';
import { useStoreValue } from '../../base/store/useStoreValue';
import { getPopoverGeometry } from '../context/popoverLook';
import { AIPopoverStatus } from '../context/popoverStates';
import { chainText, getRecordChain } from '../context/recordChain';
import '../gateway/viewAIHelper';
import { type AnswerPart, GrowingAnswer } from '../answer/GrowingAnswer';
import { renderAIResultHtml } from '../answer/renderAIResultHtml';
import type { AIWriteRecord } from '../gateway/writeRecords';
import { AIFeedbackBar } from './AIFeedbackBar';
import { AIQuestionBox } from './AIQuestionBox';
import { AIRecordHeader } from './AIRecordHeader';
import { AIResultButtons } from './AIResultButtons';
import { AIStopConfirm } from './AIStopConfirm';
import { AIWriteBlock } from './AIWriteBlock';
import { aiIcons } from './aiIcons';
import { MainMenu, type MenuKeys } from './MainMenu';
import { PopoverSession } from './PopoverSession';
import { PromptInput } from './PromptInput';
import classes from './popover.module.css';

/** The HTML of a page's answer in parts: while it grows, only its end is made anew. */
function useAnswerHtml(records: readonly AIWriteRecord[], page: number): string[] {
  // Pages count from 1, so page 1 reads record 0. With no records the info is undefined, which is
  // a steady value for the memo below.
  const info = records[page - 1]?.requestInfo ?? undefined;
  // Both live as long as the request info stays the same object. Another conversation brings
  // another info, and with it a new GrowingAnswer and an empty cache.
  const { answer, rendered } = useMemo(
    () => ({ answer: new GrowingAnswer(info), rendered: new WeakMap<AnswerPart, string>() }),
    [info],
  );
  const text = chainText(getRecordChain(records, page));
  return useMemo(
    () =>
      answer.update(text).map(part => {
        // The cache is keyed by the part object itself, so a part that update hands back again
        // costs no second rendering. A part that is a new object is rendered anew.
        const html = rendered.get(part) ?? renderAIResultHtml(part.blocks).html;
        rendered.set(part, html);
        return html;
      }),
    [answer, rendered, text],
  );
}

/** The assistant's panel in the note. */
export function AIPopover() {
  const isShown = useStoreValue(state => state.aiPopover.show);
  const view = getEditorInstance()?.view;
  // The session, the listeners and the kept range belong to OpenPopover, so hiding the panel
  // unmounts it and runs their cleanups.
  return isShown && view?.AIHelper ? <OpenPopover view={view} /> : null;
}

/** The close button stands out over the corner. */
const margin = 14;

/**
 * Gives undefined until the first successful measuring. After that a failed measuring leaves the
 * last place standing.
 */
function usePlace(): { left: number; top: number; width: number } | undefined {
  const pos = useStoreValue(state => state.aiPopover.pos);
  const [place, setPlace] = useState<{ left: number; top: number; width: number }>();
  useLayoutEffect(() => {
    const view = getEditorInstance()?.view;
    if (!view || pos === null) return;
    // The position is held as a range that follows edits, because the number in the store would
    // point elsewhere once text before it changes.
    const line = keepRange(view, pos);
    const follow = () => {
      const geometry = getPopoverGeometry(line.from);
      if (!geometry) return;
      // A margin stays free on both sides. In a window 400 wide, a geometry 600 wide gives 400 -
      // 28 = 372, the rightmost left edge is 400 - 14 - 372 = 14, and so the panel starts at 14.
      const width = Math.min(geometry.width, document.documentElement.clientWidth - 2 * margin);
      const left = view.dom.getBoundingClientRect().left + window.scrollX + geometry.left;
      const rightmost = document.documentElement.clientWidth - margin - width;
      setPlace({ width, top: geometry.top + 8, left: Math.max(margin, Math.min(left, rightmost)) });
    };
    follow();
    // The kept place follows once the note is drawn.
    const followChange = () => queueMicrotask(follow);
    view.AIHelper?.on('noteChange', followChange);
    window.addEventListener('resize', follow);
    return () => {
      // Each effect run takes its own range, so it has to be given back when pos changes or the
      // panel closes.
      line.drop();
      view.AIHelper?.off('noteChange', followChange);
      window.removeEventListener('resize', follow);
    };
  }, [pos]);
  return place;
}

/** A frame is as high as its note: a panel that reaches below the last line needs room there. */
function useRoomInFrame(panel: RefObject<HTMLElement | null>, view: EditorView, place: object | undefined) {
  useLayoutEffect(() => {
    const { current } = panel;
    // Room is needed only where another window does the scrolling. If this window scrolls itself,
    // the note's height is left alone.
    if (!current || !place || scrollingWindow() === window) return;
    const { style } = view.dom;
    // The editor's own inline value is remembered before the first change, to be part of the
    // maximum and to be put back later.
    const { minHeight } = style;
    const sizes = new ResizeObserver(() => {
      // The distance from the top of the note to the bottom of the panel. A note top at 100 and a
      // panel bottom at 900 ask for max(0px, 800px) if no minimum was set.
      const height = current.getBoundingClientRect().bottom - view.dom.getBoundingClientRect().top;
      style.minHeight = `max(${minHeight || '0px'}, ${height}px)`;
    });
    sizes.observe(current);
    return () => {
      sizes.disconnect();
      // usePlace makes a new object at every measuring, which runs this effect again. Without
      // putting the old value back, the next run would take the enlarged height for the editor's
      // own and the note could not shrink again.
      style.minHeight = minHeight;
    };
  }, [panel, view, place]);
}

/**
 * A scroll event doesn't tell who caused it. One of these before it marks it as the reader's.
 */
const readerEvents = ['wheel', 'touchmove', 'mousedown', 'keydown'];

/** The page goes along with the end of the growing panel, until the reader scrolls back from an answer. */
function useFollowedEnd(
  panel: RefObject<HTMLElement | null>,
  isPlaced: boolean,
  isWriting: boolean,
): RefObject<boolean> {
  // A ref, because the scroll handlers change it often and nothing drawn depends on it.
  const isFollowed = useRef(true);
  useEffect(() => {
    // A new answer is followed from its start, even if the reader had scrolled away from the one
    // before.
    if (isWriting) isFollowed.current = true;
  }, [isWriting]);
  useEffect(() => {
    const { current } = panel;
    if (!current || !isPlaced) return;
    const page = scrollingWindow();
    // The pixels of the panel below the visible part: positive while its end is out of sight, zero
    // or less once it is seen.
    const hidden = () => current.getBoundingClientRect().bottom - shownBottom();
    let isReaderScrolling = false;
    const noteReader = () => {
      isReaderScrolling = true;
    };
    const onScroll = () => {
      // Scrolling back to the end turns the following on again. The limit of 1 allows for
      // fractions of a pixel.
      if (isReaderScrolling) isFollowed.current = hidden() < 1;
    };
    const follow = () => {
      if (!isFollowed.current || hidden() <= 0) return;
      // This must come before scrollBy: the scroll event that follows would otherwise count as the
      // reader's and could end the following.
      isReaderScrolling = false;
      page.scrollBy(0, hidden());
    };
    const sizes = new ResizeObserver(follow);
    sizes.observe(current);
    // A frame grows after what is in it, and a tablet's keyboard takes half of the window.
    window.addEventListener('resize', follow);
    page.addEventListener('scroll', onScroll);
    // The listeners only set a flag and don't cancel anything, so they are passive and the browser
    // needn't wait for them before it scrolls.
    for (const type of readerEvents) window.addEventListener(type, noteReader, { passive: true });
    return () => {
      sizes.disconnect();
      window.removeEventListener('resize', follow);
      page.removeEventListener('scroll', onScroll);
      for (const type of readerEvents) window.removeEventListener(type, noteReader);
    };
  }, [panel, isPlaced]);
  return isFollowed;
}

/**
 * The ref asks for no more than focus(), so the panel can use one ref for this row and for the
 * prompt input that takes turns with it.
 */
interface WritingRowProps {
  ref: React.Ref<{ focus(): void }>;
  text: string;
  stopText: string;
  onStop: () => void;
}

/** It has the keys that one scrolls with while reading: in the note they would replace what the answer is meant for. */
function WritingRow({ ref, text, stopText, onStop }: WritingRowProps) {
  const row = useRef<HTMLDivElement>(null);
  useImperativeHandle(ref, () => row.current!, []);
  // The row takes the focus as soon as it is mounted, for which its tabIndex of -1 is needed. With
  // preventScroll the page doesn't jump, and its position is left to useFollowedEnd.
  useLayoutEffect(() => row.current!.focus({ preventScroll: true }), []);
  return (
    <div ref={row} className={classes.inputRow} role="status" tabIndex={-1}>
      <span className={classes.spinner} />
      <span className={classes.writing}>{text}</span>
      <button type="button" className={classes.button} onClick={onStop}>
        <Icon icon={aiIcons.stop} size={16} />
        {stopText}
      </button>
    </div>
  );
}

function OpenPopover({ view }: { view: EditorView }) {
  const { status, mode, aiWriteRecordList, currPage, showAlert } = useStoreValue(state => state.aiPopover);
  const isChinese = useStoreValue(state => state.client.isChinese);
  const place = usePlace();
  const input = useRef<{ focus(): void }>(null);
  const menuKeys = useRef<MenuKeys>(null);
  const box = useRef<HTMLDivElement>(null);
  // The initializer runs once per mount, so the conversation outlasts redraws. The callback reads
  // the ref only when called and thus reaches whichever of the input and the writing rows is there
  // then.
  const [session] = useState(() => new PopoverSession(view, () => input.current?.focus()));
  // Only whether there is input matters here: it hides the main menu. The text itself stays in the
  // session.
  const [hasInput, setHasInput] = useState(() => Boolean(session.getState().input));
  const html = useAnswerHtml(aiWriteRecordList, currPage);
  const isWriting = status === AIPopoverStatus.Writing;
  const isPolishing = status === AIPopoverStatus.Polishing;
  const t = (key: string) => kordoL10n.t(key);

  useEffect(() => session.attach(), [session]);
  useEffect(
    () =>
      noteLives.current.onEnd(() => {
        // The panel belongs to the note that ends, so it is hidden before the helper is stopped.
        dispatchToStore(hideAIPopover());
        // The next note's panel begins anew.
        view.AIHelper?.stop(true, false);
      }),
    [view],
  );
  // While one types on, the value stays true and React has nothing to redraw. The panel changes
  // only when the input becomes empty or stops being so.
  useEffect(() => session.subscribe(() => setHasInput(Boolean(session.getState().input))), [session]);

  // A boolean rather than the place itself, so that the effects for focus and following run when
  // the panel first appears and not at every move.
  const isPlaced = Boolean(place);
  useRoomInFrame(box, view, place);
  const isFollowed = useFollowedEnd(box, isPlaced, isWriting);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the input is there again after every answer.
  useEffect(() => {
    // While it writes or polishes, the WritingRow takes the focus on its own. This effect is for
    // the prompt input, which comes back when the status changes.
    if (!isPlaced || isWriting || isPolishing) return;
    dispatchToStore(hideSelectMenu());
    input.current?.focus();
    // A reader who has scrolled back from the answer isn't pulled down when it ends.
    if (isFollowed.current) box.current?.scrollIntoView({ block: 'nearest' });
  }, [isPlaced, status]);

  // The end of the answer stays in view while it is being typed, unless the reader scrolls back.
  const scroller = useRef<HTMLDivElement>(null);
  // True at first, so a new answer is followed inside its list. The list's onScroll keeps it up to
  // date.
  const isAtEnd = useRef(true);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the answer makes the list higher.
  useLayoutEffect(() => {
    // The first dependency is false once the writing is over, so turning to another page doesn't
    // throw the list to its end. While it writes, every new piece of HTML runs this.
    const { current } = scroller;
    if (current && isAtEnd.current) current.scrollTop = current.scrollHeight;
  }, [isWriting && html, isWriting]);

  // An effect event, so the listeners that are added once still see the present status and
  // records. With an answer written or being written it only raises the alert, and the session
  // goes on until the user confirms. With neither, it closes at once and cancels at the gateway
  // only a polishing under way.
  const leave = useEffectEvent(() => {
    if (isWriting || aiWriteRecordList.length) dispatchToStore(updateAIPopoverAlert(true));
    else session.stop({ cancelAtGateway: isPolishing, close: true });
  });
  const cancel = useEffectEvent(() => {
    // Who only gives up to have a prompt improved keeps that.
    if (!isWriting && !isPolishing && !aiWriteRecordList.length) session.type('');
    leave();
  });
  useOpenEdit(noteLives, {
    close() {
      // An answer stays in a note that can only be read from now on: it can still be copied.
      if (!isWriting && !aiWriteRecordList.length) leave();
    },
  });
  useEffect(() => {
    const onKey = (event: KeyboardEvent) => {
      // An Escape that belongs to an input method closes its candidates, not the panel. While the
      // alert is up, the key is the dialog's. The store is read here because the listener outlives
      // many renders.
      if (event.key !== 'Escape' || isInputMethodKey(event) || editorStore.getState().aiPopover.showAlert)
        return;
      event.preventDefault();
      event.stopPropagation();
      cancel();
    };
    const onPress = (event: MouseEvent) => {
      // The title area isn't inside the editor's DOM, so it is tested separately. Presses
      // elsewhere on the page leave the panel open.
      const isInNote = [view.dom, noteHeader.element].some(part => part?.contains(event.target as Node));
      if (!isInNote) return;
      leave();
      // The dispatch in leave has taken effect by now, so the store tells which way it went.
      // Without an alert the panel closes and the press goes on to the note as usual.
      if (!editorStore.getState().aiPopover.showAlert) return;
      // The selection that the answer is meant for stays.
      event.preventDefault();
      event.stopPropagation();
    };
    document.addEventListener('keydown', onKey);
    // In the capture phase this runs before the editor's own mousedown handlers, which is what
    // lets stopPropagation keep the press from them.
    document.addEventListener('mousedown', onPress, true);
    return () => {
      document.removeEventListener('keydown', onKey);
      document.removeEventListener('mousedown', onPress, true);
    };
  }, [view]);

  // This return has to stay below all hooks, since React needs the same hooks at every render.
  // Until then box.current is null, which the effects above check for.
  if (!place) return null;
  return (
    <div
      ref={box}
      className={classes.popover}
      style={place}
      role="dialog"
      aria-label={t('qz ai')}
      // One scrolls on with the keys while it writes, also after pressing a button.
      onMouseDown={event => {
        // The press mostly lands on the icon within a button, hence closest. Preventing the
        // default keeps the focus on the writing row; the click still comes.
        const isButton = (event.target as Element).closest('button');
        if (isButton && (isWriting || isPolishing)) event.preventDefault();
      }}
    >
      <div className={classes.card}>
        {aiWriteRecordList.length > 0 && (
          <>
            <AIRecordHeader
              currPage={currPage}
              aiWriteRecordList={aiWriteRecordList}
              isChinese={isChinese}
              onBack={cancel}
              updateAIPopover={change => dispatchToStore(updateAIPopover(change))}
            />
            <div
              ref={scroller}
              className={classes.answer}
              onScroll={({ currentTarget: { scrollTop, scrollHeight, clientHeight } }) => {
                // Less than 24 pixels from the end still counts as the end. With a height of 1000
                // and 300 visible, a scrollTop of 680 leaves 20 and is followed, while 670 leaves
                // 30 and is not.
                isAtEnd.current = scrollHeight - scrollTop - clientHeight < 24;
              }}
            >
              <AIWriteBlock view={view} html={html} />
              {!isWriting && (
                <AIQuestionBox
                  currPage={currPage}
                  aiWriteRecordList={aiWriteRecordList}
                  onClick={session.ask}
                />
              )}
            </div>
          </>
        )}
        {isWriting && (
          <WritingRow
            ref={input}
            text={t('ai is writing')}
            stopText={t('ai stop writing')}
            onStop={() => session.stop({ putInputBack: true })}
          />
        )}
        {isPolishing && (
          <WritingRow
            ref={input}
            text={t('ai polishing')}
            stopText={t('ai polish cancel')}
            onStop={() => session.cancelPolish()}
          />
        )}
        {!isWriting && !isPolishing && <PromptInput ref={input} session={session} menuKeys={menuKeys} />}
        <AIResultButtons
          view={view}
          status={status}
          mode={mode}
          responseEnd={!isWriting}
          getNodeList={session.getNodeList}
          execReload={session.execReload}
          execContinueAfter={session.execContinueAfter}
          execAIByPageContent={session.execAIByPageContent}
          hideAIPopover={() => dispatchToStore(hideAIPopover())}
        />
        <AIFeedbackBar
          execCopy={() => void session.execCopy()}
          setLike={(requestId, verdict) => dispatchToStore(updateAIPopoverLike(requestId, verdict))}
        />
        <button
          type="button"
          className={`${classes.iconButton} ${classes.close}`}
          aria-label={t('ai close')}
          onClick={cancel}
        >
          <Icon icon={commonIcons.close} size={16} />
        </button>
      </div>
      {status === AIPopoverStatus.Initial && !hasInput && (
        <MainMenu
          keys={menuKeys}
          onMenuClick={session.onMenuClick}
          onDelete={guid => void view.AIHelper?.deleteUserHistory(guid)}
        />
      )}
      {showAlert && (
        <AIStopConfirm
          onClick={(event, answer) => {
            event.stopPropagation();
            // The alert is taken down for either answer. After a cancel the focus goes back to the
            // input or, if it is still writing, to the writing row.
            dispatchToStore(updateAIPopoverAlert(false));
            if (answer === 'sure') void session.leave();
            else input.current?.focus();
          }}
        />
      )}
    </div>
  );
}
