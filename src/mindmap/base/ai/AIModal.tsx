import DOMPurify from 'dompurify';
import { type PointerEvent, useLayoutEffect, useRef, useState } from 'react';
import { commonIcons } from '../../../common/ui/icons/commonIcons';
import { Icon } from '../../../common/ui/icons/Icon';
import { textIcons } from '../../../common/ui/icons/textIcons';
import type { AIConfig } from '../MindMapConfigs';
import { isDesktopClient } from '../platform';
import type { StringTable } from '../texts/StringTable';
import { tellUser } from '../ui/tellUser';
import classes from './aiModal.module.css';
import { answerText, messageKey } from './answerText';
import { deployment } from './deployment';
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
  onConfirm?: (answer: string, source: 'leftbar') => void;
  platform?: string;
  user?: { userID?: unknown };
}

const longest = 200;
const onlyLists = { ALLOWED_TAGS: ['ol', 'ul', 'li'], ALLOWED_ATTR: [] };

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
  const [pieces, setPieces] = useState<string[]>([]);
  const [vote, setVote] = useState('');
  const [requestId, setRequestId] = useState('');
  const [place, setPlace] = useState({ left: 0, top: 0 });
  const dialog = useRef<HTMLDivElement>(null);
  const answerArea = useRef<HTMLDivElement>(null);
  const isDesktop = isDesktopClient(platform);
  const dispatch = (event: string, info: object) => eventManager?.dispatch(event, info);

  const [status, request] = useAIService({
    auth,
    hostName,
    platform: isDesktop ? 'app' : 'zentova',
    listeners: {
      message(piece) {
        setPieces(before => [...before, answerText(piece.data)]);
        setRequestId(piece.requestId);
      },
      error: reason => tellUser({ platform, dispatch }, i18n.getString(messageKey(reason))),
    },
  });
  const isBusy = status !== 'done';
  const hasAnswer = pieces.length > 0;
  const answer = pieces.join('');

  useLayoutEffect(() => {
    const align = () => {
      const anchor = anchorEl?.getBoundingClientRect();
      const { offsetWidth, offsetHeight } = dialog.current!;
      const inside = (value: number, room: number) => Math.max(8, Math.min(value, room - 8));
      setPlace({
        left: inside((anchor?.right ?? 0) + 28, window.innerWidth - offsetWidth),
        top: inside(anchor?.top ?? 0, window.innerHeight - offsetHeight),
      });
    };
    align();
    window.addEventListener('resize', align);
    return () => window.removeEventListener('resize', align);
  }, [anchorEl]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: each new piece is scrolled to.
  useLayoutEffect(() => {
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
  const write = (label: string) => {
    track(label);
    request({ desc: prompt, continueAfter: answer });
  };
  const openPage = (url: string) => {
    if (!url) return;
    if (isDesktop) dispatch('linkClicked', { data: { id: '', relatedUrl: { type: 'link', url } } });
    else window.open(url, '_blank', 'noopener');
  };
  const report = () => {
    const uid = encodeURIComponent(btoa(String(user.userID ?? '')));
    const query = `requestId=${requestId}&from=AI_QOTL_Outline&uid=${uid}`;
    openPage(deployment('web-site') && `${deployment('web-site')}/page/ai-report?${query}`);
  };
  const drag = (press: PointerEvent<HTMLElement>) => {
    if (press.target !== press.currentTarget) return;
    const frame = press.currentTarget;
    frame.setPointerCapture(press.pointerId);
    const { left, top } = place;
    frame.onpointermove = event =>
      setPlace({ left: left + event.clientX - press.clientX, top: top + event.clientY - press.clientY });
    frame.onlostpointercapture = () => {
      frame.onpointermove = null;
    };
  };
  const text = (key: string) => i18n.getString(`AI.modal.${key}`);
  const voteButton = (name: string, sign: string) => (
    <button
      type="button"
      aria-label={name}
      aria-pressed={vote === name}
      onClick={() => setVote(vote === name ? '' : name)}
    >
      {sign}
    </button>
  );

  return (
    <div
      ref={dialog}
      id="AI-Modal"
      role="dialog"
      aria-label="澜屿AI"
      className={classes.dialog}
      style={place}
    >
      <header className={classes.header} onPointerDown={drag}>
        <Icon icon={textIcons.ai} size={22} />
        <strong>澜屿AI</strong>
        <button type="button" disabled={!requestId} aria-label="report" onClick={report}>
          !
        </button>
        {deployment('ai-tips') && (
          <button type="button" className={classes.tips} onClick={() => openPage(deployment('ai-tips'))}>
            {text('tips')}
          </button>
        )}
        <button
          type="button"
          aria-label={text('cancel')}
          onClick={() => {
            track('close');
            onClose?.();
          }}
        >
          <Icon icon={commonIcons.close} size={18} />
        </button>
      </header>
      <div className={classes.prompt}>
        <textarea
          maxLength={longest}
          placeholder={text('placeholder')}
          value={prompt}
          disabled={isBusy || hasAnswer}
          onChange={event => setPrompt(event.target.value)}
        />
        <span className={prompt.length >= longest ? classes.full : ''}>
          {prompt.length}/{longest}
        </span>
        <button
          type="button"
          className={classes.send}
          aria-label="send"
          disabled={!prompt || isBusy || hasAnswer}
          onClick={() => write('enter_btn')}
        >
          <Icon icon={commonIcons.chevronRight} size={20} />
        </button>
      </div>
      {hasAnswer && (
        <div
          ref={answerArea}
          className={classes.answer}
          // biome-ignore lint/security/noDangerouslySetInnerHtml: only lists without attributes are left.
          dangerouslySetInnerHTML={{ __html: DOMPurify.sanitize(answer, onlyLists) }}
        />
      )}
      {isBusy && <p className={classes.writing}>{i18n.getString('AI.writing')}</p>}
      {hasAnswer && (
        <>
          <div className={classes.feedback}>
            {voteButton('upvote', '👍')}
            {voteButton('downvote', '👎')}
            <span>{aiConfig.notice}</span>
          </div>
          <footer className={classes.footer}>
            <button
              type="button"
              disabled={isBusy}
              onClick={() => {
                track('reset_btn');
                setVote('');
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
                onConfirm?.(answer, 'leftbar');
              }}
            >
              {text('insert')}
            </button>
          </footer>
        </>
      )}
    </div>
  );
}
