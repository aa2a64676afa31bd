/*
 * Shows the bottom line of the assistant's popover and handles the user's verdict on the answer
 * being viewed. The records, the current page, the quota and the verdicts come from the store, and
 * what is displayed is derived from them on each render. A verdict is reported, sent through the
 * editor view's helper, and handed to the caller once that succeeds. The usage panel keeps its own
 * open state, and web pages are opened by a message to the host.
 */
import { useEffect, useRef, useState } from 'react';
import { EventAction } from '../../../common/analytics/vocabulary';
import { deployment } from '../../../common/deployment';
import { shownBottom } from '../../../common/dom/shownPart';
import { commonIcons } from '../../../common/ui/icons/commonIcons';
import { Icon } from '../../../common/ui/icons/Icon';
import type { IconSymbol } from '../../../common/ui/icons/iconSprite';
import { TipTarget } from '../../../common/ui/tooltip/TipTarget';
import { getEditorInstance } from '../../base/editor/editorInstance';
import { HostNotifier } from '../../base/host/hostNotifier';
import { kordoL10n } from '../../base/l10n/localizer';
import { useStoreValue } from '../../base/store/useStoreValue';
import { aiConfig } from '../context/scenarios';
import '../gateway/viewAIHelper';
import { report } from './aiAnalytics';
import { aiIcons } from './aiIcons';
import classes from './popover.module.css';

/** Explains what the assistant can do. */
const guidePage = `${deployment.webSite}/page/ai-guide`;

const webHost = new URL(deployment.webSite).host;

/** Where a user can complain of an answer; a test service has a site of its own. */
function reportPage(requestId: string, { serviceHost, userID }: { serviceHost: string; userID: number }) {
  // A service host containing "stage-12" puts "stage-12-" before the web host, and one with a
  // plain "stage" puts "stage-" there. Any other host leads to the web host itself.
  const stage = /stage(?:-\d{1,2})?/.exec(serviceHost)?.[0];
  const host = stage ? `${stage}-${webHost}` : webHost;
  return `https://${host}/page/ai-report?requestId=${requestId}&from=AI_QOTL_Writing&uid=${btoa(String(userID))}`;
}

export interface AIFeedbackBarProps {
  execCopy: () => void;
  setLike: (requestId: string, verdict: number) => void;
}

const openPage = (href: string) => HostNotifier.send('openLink', { action: 'open', module: 'link', href });

/** What a change of the verdict is reported as: the old one is taken back first. */
function verdictLabels(next: number, current: number): string[] {
  // Verdicts are 0 for none, 1 for like and 2 for dislike, and they serve as indexes here. Going
  // from like to dislike gives "undo_like" and "dislike"; taking a like back gives "undo_like"
  // alone, because the empty label is filtered out.
  const withdrawn = ['', 'undo_like', 'undo_dislike'][current];
  const given = ['', 'like', 'dislike'][next];
  return [withdrawn, given].filter(Boolean);
}

const lowAt = 3;
const roomBelow = 145;

/** How many requests are left, where there is a limit. */
function Usage({ counter, limit, remaining }: { counter: number; limit: number; remaining: number }) {
  const [isOpen, setOpen] = useState(false);
  const [isAbove, setAbove] = useState(false);
  const box = useRef<HTMLSpanElement>(null);
  // The document is listened to only while the panel is open. The capture phase lets the listener
  // notice clicks whose propagation is stopped further down. The toggle button lies inside the
  // box, so its click is not taken for one outside; otherwise the panel would be closed here
  // before the button's own handler ran.
  useEffect(() => {
    if (!isOpen) return;
    const close = ({ target }: MouseEvent) => {
      if (!box.current?.contains(target as Node)) setOpen(false);
    };
    document.addEventListener('click', close, true);
    return () => document.removeEventListener('click', close, true);
  }, [isOpen]);
  const t = (key: string) => kordoL10n.t(key);
  // A negative number stands for no limit and is shown as a word.
  const count = (value: number) => (value < 0 ? t('unlimited') : value);
  return (
    <span ref={box}>
      <button
        type="button"
        className={classes.iconButton}
        aria-label={t('ai used requests')}
        aria-expanded={isOpen}
        onClick={event => {
          const { bottom } = event.currentTarget.getBoundingClientRect();
          // The room is measured at each click on the button, so the side is settled before the
          // panel appears: with less than 145 below the button it opens above.
          setAbove(shownBottom() - bottom < roomBelow);
          setOpen(!isOpen);
        }}
      >
        <Icon icon={aiIcons.usage} size={16} />
      </button>
      {isOpen && (
        <span className={`${classes.usagePanel} ${isAbove ? classes.above : ''}`}>
          <button
            type="button"
            className={classes.iconButton}
            aria-label={t('ai close')}
            onClick={() => setOpen(false)}
          >
            <Icon icon={commonIcons.close} size={14} />
          </button>
          <span>
            {t('ai used requests')}：{counter}
          </span>
          <span>
            {t('ai remaining requests')}：{count(remaining)}
          </span>
          <span>
            {t('ai maximum requests')}
            {t('ai maximum requests day')}：{count(limit)}
          </span>
        </span>
      )}
    </span>
  );
}

/** The last line of the popover: the service's notice, the quota, and what the user says of an answer. */
export function AIFeedbackBar({ execCopy, setLike }: AIFeedbackBarProps) {
  const popover = useStoreValue(state => state.aiPopover);
  const user = useStoreValue(state => state.user);
  const { currPage, aiWriteRecordList, counter, limit, likeMap } = popover;
  const hasRecords = aiWriteRecordList.length > 0;
  // Pages count from 1 while the list counts from 0. With no record on the page the id is
  // undefined, which hides the verdict, report and copy buttons.
  const requestId = aiWriteRecordList[currPage - 1]?.requestInfo?.requestId;
  const verdict: number = (requestId && likeMap[requestId]) || 0;
  // A negative limit means there is none, and the -1 passes that on to the panel while keeping the
  // badge away. With a limit of 20 and 18 used, 2 remain, which is within the low mark of 3, so
  // the badge appears.
  const remaining = limit < 0 ? -1 : limit - counter;
  const isLow = remaining >= 0 && remaining <= lowAt;

  const isUsedUp = remaining === 0;
  // Depends on the flag and not on the counter, so the report goes out when the quota becomes used
  // up, or on mounting with none left, and not again at every render.
  useEffect(() => {
    if (isUsedUp) report('reach_request_limit');
  }, [isUsedUp]);

  // The labels are reported before the request is sent, whatever its outcome. The stored verdict
  // changes only after the helper answers with a truthy value, so with no editor or no helper the
  // buttons stay as they were. Pressing the active button passes 0, which withdraws the verdict.
  const judge = async (next: number) => {
    if (!requestId) return;
    for (const label of verdictLabels(next, verdict)) report(label, EventAction.AIResultFeedback);
    if (await getEditorInstance()?.view.AIHelper?.feedback(requestId, next)) setLike(requestId, next);
  };
  const t = (key: string) => kordoL10n.t(key);
  const button = (icon: IconSymbol, key: string, onClick: () => void, isActive?: boolean) => (
    <TipTarget tip={t(key)}>
      <button
        type="button"
        className={`${classes.iconButton} ${isActive ? classes.active : ''}`}
        aria-label={t(key)}
        aria-pressed={isActive}
        onClick={onClick}
      >
        <Icon icon={icon} size={16} />
      </button>
    </TipTarget>
  );
  return (
    <div className={classes.footer}>
      {hasRecords && <Icon icon={aiIcons.assistant} size={16} className={classes.mark} />}
      {hasRecords && aiConfig().notice && <span className={classes.notice}>{aiConfig().notice}</span>}
      {isLow && (
        <span className={`${classes.badge} ${isUsedUp ? classes.warning : ''}`}>
          {remaining}
          {t('ai request remaining')}
        </span>
      )}
      <span className={classes.space} />
      <button type="button" className={classes.link} onClick={() => openPage(guidePage)}>
        {t('guide')}
      </button>
      <Usage counter={counter} limit={limit} remaining={remaining} />
      {hasRecords && requestId && (
        <>
          {button(aiIcons.like, 'ai like', () => judge(verdict === 1 ? 0 : 1), verdict === 1)}
          {button(aiIcons.dislike, 'ai dislike', () => judge(verdict === 2 ? 0 : 2), verdict === 2)}
          {button(aiIcons.report, 'ai report', () => openPage(reportPage(requestId, user)))}
          {button(commonIcons.copy, 'file menu copy', execCopy)}
        </>
      )}
    </div>
  );
}
