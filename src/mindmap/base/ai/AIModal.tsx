/*
 * Shows a prompt field, sends its text to the AI service and collects the streamed answer in
 * pieces. The joined pieces drive everything else: they are filtered for display, sent along when
 * the user asks for more, and given to `onConfirm` on insertion. While a request runs or an answer
 * stands, the prompt is locked; clearing the pieces opens it again. Clicks that matter are
 * reported to the host through `dispatch`, which also carries links and messages where the
 * platform needs that.
 */
import { type KeyboardEvent, useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react';
import { deployment } from '../../../common/deployment';
import { isInputMethodKey } from '../../../common/dom/inputMethod';
import { sanitizer } from '../../../common/trust/sanitizer';
import { commonIcons } from '../../../common/ui/icons/commonIcons';
import { Icon } from '../../../common/ui/icons/Icon';
import { textIcons } from '../../../common/ui/icons/textIcons';
import type { AIConfig } from '../MindMapConfigs';
import { isDesktopClient } from '../platform';
import type { StringTable } from '../texts/StringTable';
import { Modal } from '../ui/Modal';
import { tellUser } from '../ui/tellUser';
import { aiIcons } from './aiIcons';
import classes from './aiModal.module.css';
import { answerText, messageKey } from './answerText';
import { getServiceBaseUrl } from './getServiceBaseUrl';
import { isStaging } from './isStaging';
import { longestPrompt } from './promptClipboard';
import { useAIService } from './useAIService';

export interface AIModalProps {
  aiConfig: AIConfig;
  /** The button that opened the dialog, which stands beside it. */
  anchorEl?: Element | null;
  auth?: string;
  hostName?: string;
  eventManager?: { dispatch(event: string, info: object): void };
  i18n: Pick<StringTable, 'getString'>;
  mode?: string;
  onClose?: () => void;
  /**
   * Gets the joined pieces, not the filtered markup that is displayed.
   */
  onConfirm?: (answer: string, source: 'leftbar') => void;
  platform?: string;
  user?: { userID?: unknown };
}

/**
 * Everything but bare list tags is dropped from the display: `<li onclick="x">Green<img
 * src=x></li>` becomes `<li>Green</li>`.
 */
const onlyLists = sanitizer({ ALLOWED_TAGS: ['ol', 'ul', 'li'], ALLOWED_ATTR: [] });

/** Has the AI write an outline, shows it as it grows, and hands it over to become nodes. */
export function AIModal({
  aiConfig,
  anchorEl,
  auth = '',
  hostName = '',
  eventManager,
  i18n,
  mode = 'mindmap',
  onClose,
  onConfirm,
  platform = '',
  user = {},
}: AIModalProps) {
  const [prompt, setPrompt] = useState('');
  // Blocked words are already covered in these. A continued answer is added to the earlier pieces,
  // since only Rewrite empties the list.
  const [pieces, setPieces] = useState<string[]>([]);
  const [vote, setVote] = useState('');
  // Comes with the pieces, so the report button stays disabled until the first one. Rewrite keeps
  // it.
  const [requestId, setRequestId] = useState('');
  const field = useRef<HTMLTextAreaElement>(null);
  const answerArea = useRef<HTMLDivElement>(null);
  const dialog = useRef<HTMLDivElement>(null);
  const isDesktop = isDesktopClient(platform);
  const dispatch = (event: string, info: object) => eventManager?.dispatch(event, info);

  const [status, request] = useAIService({
    auth,
    hostName,
    platform: isDesktop ? 'app' : 'zentova',
    listeners: {
      message(piece) {
        // Builds on the previous state, because several pieces may arrive before the next render
        // and none may be lost.
        setPieces(before => [...before, answerText(piece.data)]);
        setRequestId(piece.requestId);
      },
      error: reason => tellUser({ platform, dispatch }, i18n.getString(messageKey(reason))),
    },
  });
  // Any status other than "done" counts, so connecting locks the dialog as much as receiving does.
  const isBusy = status !== 'done';
  const hasAnswer = pieces.length > 0;
  // A standing answer keeps the prompt shut, so Continue sends the same prompt that the answer
  // began with.
  const isLocked = isBusy || hasAnswer;
  const answer = pieces.join('');

  // Stands in for an element when the dialog is placed: 28 pixels right of the button, at its top.
  // A button with right 40 and top 100 gives left 68 and top 100. It measures anew on each call,
  // and stays the same object until the button changes.
  const besideAnchor = useMemo(
    () => ({
      getBoundingClientRect() {
        const { right = 0, top = 0 } = anchorEl?.getBoundingClientRect() ?? {};
        return { left: right + 28, top };
      },
    }),
    [anchorEl],
  );

  // The keys are the dialog's from the start, also while its field is shut: else they would go to the node.
  useEffect(() => {
    const target = isLocked ? dialog.current : field.current;
    // When the prompt locks, focus moves only if it has left the dialog; a button inside that
    // holds it keeps it. When the prompt opens, the field gets it in any case.
    if (!isLocked || !dialog.current?.contains(document.activeElement))
      target?.focus({ preventScroll: true });
  }, [isLocked]);

  // React overlooks a value that was set from outside, as the host's paste does.
  useEffect(() => {
    // The textarea has no `value` prop: the element holds the text and the state follows it. That
    // is why `pasteIntoPrompt` must dispatch an input event, and why the prompt survives a
    // rewrite. The field is rendered in every state, so the ref is set here.
    const textarea = field.current!;
    const read = () => setPrompt(textarea.value);
    for (const type of ['input', 'change']) textarea.addEventListener(type, read);
    return () => {
      for (const type of ['input', 'change']) textarea.removeEventListener(type, read);
    };
  }, []);

  // biome-ignore lint/correctness/useExhaustiveDependencies: each new piece is scrolled to.
  useLayoutEffect(() => {
    // Done before the browser paints, so the new text doesn't first appear out of sight. There is
    // no area until the first piece.
    const area = answerArea.current;
    if (area) area.scrollTop = area.scrollHeight;
  }, [pieces]);

  const track = (label: string) =>
    dispatch('mindMappingAnalytics', {
      category: mode === 'outline' ? 'outline_mode' : 'mindmap_editor',
      action: 'ai_helper',
      label,
      event_type: 'click',
    });
  // Serves both Send and Continue. On a first request `answer` is empty; on Continue it is all
  // that has come so far, and the service goes on after it.
  const write = (label: string) => {
    track(label);
    request({ desc: prompt, continueAfter: answer });
  };
  // Desktop clients get the link as an event for the host to open; elsewhere a new tab opens,
  // without access to this page. An empty address does nothing.
  const openPage = (url: string) => {
    if (!url) return;
    if (isDesktop) dispatch('linkClicked', { data: { id: '', relatedUrl: { type: 'link', url } } });
    else window.open(url, '_blank', 'noopener');
  };
  const report = () => {
    // Base64 can hold `+`, `/` and `=`, which would be misread in a query: user 7 gives `Nw==`,
    // sent as `Nw%3D%3D`. A missing id becomes an empty one.
    const uid = encodeURIComponent(btoa(String(user.userID ?? '')));
    const query = `requestId=${requestId}&from=AI_QOTL_Outline&uid=${uid}`;
    // The report goes to the site that matches the service in use. If that site has no address,
    // `openPage` receives an empty string and opens nothing.
    const site = isStaging(getServiceBaseUrl(hostName)) ? deployment.stagingWebSite : deployment.webSite;
    openPage(site && `${site}/page/ai-report?${query}`);
  };
  const text = (key: string) => i18n.getString(`AI.modal.${key}`);
  // The close button and Escape both come through here. A dialog taken down from outside, as by
  // `endAIWork`, is not counted as a click.
  const close = () => {
    track('close');
    onClose?.();
  };
  const onKeyDown = (event: KeyboardEvent) => {
    // Keys typed here must not reach handlers further out as well. Escape that belongs to an input
    // method only ends the composition there, so it must not close the dialog.
    event.stopPropagation();
    if (event.key === 'Escape' && !isInputMethodKey(event.nativeEvent)) close();
  };
  // Pressing the chosen vote again takes it back, and the other one replaces it, so at most one is
  // pressed.
  const voteButton = (name: 'upvote' | 'downvote') => (
    <button
      type="button"
      aria-label={text(name)}
      aria-pressed={vote === name}
      onClick={() => setVote(vote === name ? '' : name)}
    >
      <Icon icon={aiIcons[name]} size={18} />
    </button>
  );

  return (
    <Modal id="AI-Modal" role="dialog" aria-label="澜屿AI" anchorEl={besideAnchor} draggable>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: it only hears the keys of what is in it. */}
      <div ref={dialog} className={classes.dialog} tabIndex={-1} onKeyDown={onKeyDown}>
        <header className={classes.header}>
          <Icon icon={textIcons.ai} size={22} />
          <strong>澜屿AI</strong>
          <button type="button" disabled={!requestId} aria-label={text('report')} onClick={report}>
            <Icon icon={aiIcons.report} size={16} />
          </button>

          <button
            type="button"
            className={classes.tips}
            onClick={() => openPage(`${deployment.webSite}/page/ai-guide`)}
          >
            {text('tips')}
          </button>
          <button type="button" aria-label={text('cancel')} onClick={close}>
            <Icon icon={commonIcons.close} size={18} />
          </button>
        </header>
        <div className={`${classes.prompt} ${isLocked ? classes.locked : ''}`}>
          <textarea
            ref={field}
            maxLength={longestPrompt}
            placeholder={text('placeholder')}
            disabled={isLocked}
          />
          <span className={classes.counter}>
            <span className={prompt.length >= longestPrompt ? classes.full : prompt && classes.some}>
              {prompt.length}
            </span>
            /{longestPrompt}
          </span>
          <button
            type="button"
            className={classes.send}
            aria-label={text('send')}
            disabled={!prompt || isLocked}
            onClick={() => write('enter_btn')}
          >
            <Icon icon={aiIcons.send} size={18} />
          </button>
        </div>
        {hasAnswer && (
          <div
            ref={answerArea}
            className={classes.answer}
            // biome-ignore lint/security/noDangerouslySetInnerHtml: only lists without attributes are left.
            dangerouslySetInnerHTML={{ __html: onlyLists(answer) }}
          />
        )}
        {isBusy && <p className={classes.writing}>{i18n.getString('AI.writing')}</p>}
        {hasAnswer && (
          <>
            <div className={classes.feedback}>
              {voteButton('upvote')}
              {voteButton('downvote')}
              {aiConfig.notice && <span>{aiConfig.notice}</span>}
            </div>
            <footer className={classes.footer}>
              <button
                type="button"
                disabled={isBusy}
                onClick={() => {
                  track('reset_btn');
                  setVote('');
                  // Without pieces the answer area and footer vanish and the field unlocks, which
                  // also brings the focus back to it.
                  setPieces([]);
                }}
              >
                {text('rewrite')}
              </button>
              <button
                type="button"
                className={classes.main}
                disabled={isBusy}
                onClick={() => write('goon_btn')}
              >
                {text('continue')}
              </button>
              <button
                type="button"
                className={classes.main}
                disabled={isBusy}
                onClick={event => {
                  event.stopPropagation();
                  track('insert_btn');
                  // The dialog stays open after this, so the user can still continue or rewrite.
                  onConfirm?.(answer, 'leftbar');
                }}
              >
                {text('insert')}
              </button>
            </footer>
          </>
        )}
      </div>
    </Modal>
  );
}
