/*
 * Shows the dialog that leads a user to the AI: a waiting list, an agreement to tick, or the
 * binding of a phone number. The status picks the first step, and agreeing leads on to the phone
 * number when the user has none. Binding takes two requests in order, since the code sent to the
 * phone comes with a session id that the second request hands back. onConfirm tells the caller
 * that the way is free; closing the dialog is left to the caller.
 */
import { useEffect, useState } from 'react';
import { deployment } from '../../../common/deployment';
import { localStore } from '../../../common/storage/localStore';
import { commonIcons } from '../../../common/ui/icons/commonIcons';
import { Icon } from '../../../common/ui/icons/Icon';
import { textIcons } from '../../../common/ui/icons/textIcons';
import { pageObject } from '../pageObject';
import { bindPhoneNumber, checkPhoneNumber, getSMSCode, REGISTRATION_MESSAGE } from './accountServices';
import classes from './aiApply.module.css';
import { aiWork } from './aiWork';

/** How the user's application for the AI stands. */
export const AIApplyStatus = {
  INIT: 0,
  APPROVED: 10,
  DENIED: 20,
  EXPIRED: 50,
  NOT_EXIST: 99,
  ALREADY_EXIST: 100,
  NEED_BIND_PHONE: 999,
} as const;

/**
 * The agreement is stored under this key as the text true.
 */
export const agreementKey = 'aiAgreement';

/**
 * `user.mobile` is only tested for being there. Without an eventManager a successful binding gives
 * no notice.
 */
export interface AIApplyProps {
  status: number;
  onClose: () => void;
  onConfirm?: () => void;
  user?: { mobile?: string };
  eventManager?: { dispatch(event: string, info: object): void };
}

function Waiting({ onClose }: { onClose: () => void }) {
  return (
    <>
      <h2>开启 澜屿 AI</h2>
      <p>您已加入等待名单</p>
      <button type="button" className={classes.main} onClick={onClose}>
        知道了
      </button>
      <small>
        体验开启后，我们将按报名顺序开放体验名额
        <br />
        请关注端内消息或短信通知
        <br />
        澜屿笔记公众号也会更新最新信息
      </small>
    </>
  );
}

/**
 * The tick is kept in this component alone, so it is gone when the dialog is opened anew.
 */
function Agreement({ onAgree }: { onAgree: () => void }) {
  const [isTicked, setTicked] = useState(false);
  const site = deployment.webSite;
  return (
    <>
      <h2>开启 澜屿 AI</h2>
      <p>体验前，请阅读并同意《澜屿AI用户协议》</p>
      <label>
        <input type="checkbox" checked={isTicked} onChange={event => setTicked(event.target.checked)} />
        同意
        <a href={`${site}/legal/tos/qzai/`} target="_blank" rel="noopener noreferrer">
          {'  '}澜屿AI用户协议
        </a>
      </label>
      <button type="button" className={classes.main} disabled={!isTicked} onClick={onAgree}>
        立即体验
      </button>
    </>
  );
}

/** Seconds until another code may be asked for. */
function useCountdown(): [number, (seconds: number) => void] {
  const [rest, setRest] = useState(0);
  // Each second is a timer of its own: the new `rest` runs the effect again, until 0 starts no
  // more. The cleanup stops the pending timer when the dialog goes away or the countdown is set
  // afresh.
  useEffect(() => {
    if (rest <= 0) return;
    const timer = setTimeout(() => setRest(rest - 1), 1000);
    return () => clearTimeout(timer);
  }, [rest]);
  return [rest, setRest];
}

/**
 * Holds the form's state for both requests, sendCode and then bind. The problem text is shared by
 * them, so a new one replaces the last.
 */
function PhoneBinding({ eventManager, onConfirm }: Pick<AIApplyProps, 'eventManager' | 'onConfirm'>) {
  const [phoneNumber, setPhoneNumber] = useState('');
  const [SMSCode, setCode] = useState('');
  const [sessionId, setSessionId] = useState('');
  const [problem, setProblem] = useState('');
  const [rest, startCountdown] = useCountdown();

  const sendCode = async () => {
    setProblem('');
    const { message, isValidPhoneNumber } = await checkPhoneNumber({ phoneNumber });
    const isAvailable = message === REGISTRATION_MESSAGE.AVAILABLE;
    // A number can be free and still not valid; both cases get the same text.
    if (message === REGISTRATION_MESSAGE.UNAVAILABLE || (isAvailable && !isValidPhoneNumber))
      setProblem('该手机号不可用');
    // Only a number that is both free and valid is sent a code.
    if (!isAvailable || !isValidPhoneNumber) return;
    const answer = await getSMSCode({ phoneNumber });
    if (!answer.success) {
      setProblem('获取验证码失败');
      return;
    }
    // Kept for bind, which sends it together with the code that the user types.
    setSessionId(answer.sessionId ?? '');
    // Begun only after a code was sent, so a failed request can be repeated at once. The button
    // stays disabled and shows 60s, 59s and so on.
    startCountdown(60);
  };

  const bind = async () => {
    const { success } = await aiWork().inTime(bindPhoneNumber({ phoneNumber, SMSCode, sessionId }));
    if (!success) {
      setProblem('绑定失败');
      return;
    }
    eventManager?.dispatch('notify', { info: '绑定成功' });
    // Without onConfirm the page isn't told of the new number either.
    if (!onConfirm) return;
    onConfirm();
    // Hides the fourth to the eighth digit: 12345678901 becomes 123*****901. The page is given
    // this masked form, not the number itself.
    const mobile = `${phoneNumber.slice(0, 3)}*****${phoneNumber.slice(8)}`;
    pageObject()?.execCommand('updateUserInfo', JSON.stringify({ mobile }));
  };

  return (
    <>
      <h2>绑定手机号</h2>
      <input
        type="tel"
        placeholder="请输入手机号"
        value={phoneNumber}
        onChange={event => {
          setPhoneNumber(event.target.value);
          // A text about the former input would mislead once it is edited.
          setProblem('');
        }}
      />
      <div className={classes.code}>
        <input
          inputMode="numeric"
          autoComplete="one-time-code"
          maxLength={7}
          placeholder="请输入短信验证码"
          value={SMSCode}
          onChange={event => {
            setCode(event.target.value);
            setProblem('');
          }}
        />
        <button type="button" disabled={!phoneNumber || rest > 0} onClick={sendCode}>
          {rest > 0 ? `${rest}s` : '获取验证码'}
        </button>
      </div>
      <small>
        1. 网信办规定，互联网注册用户需提供移动号码的真实身份
        <br />
        2. 请先绑定手机号，再使用澜屿AI功能
      </small>
      <button type="button" className={classes.main} disabled={!phoneNumber || !SMSCode} onClick={bind}>
        绑定手机号
      </button>
      {problem && <p className={classes.problem}>{problem}</p>}
    </>
  );
}

/** What stands between the user and the AI: the waiting list, the agreement, a phone number. */
export function AIApply({ status, onClose, onConfirm, user, eventManager }: AIApplyProps) {
  // Set only for a user without a number; it moves the dialog on to the phone step although
  // `status` stays the same.
  const [hasAgreed, setAgreed] = useState(false);
  const agree = () => {
    // Stored before the phone step, so the agreement is kept even if the user closes the dialog
    // there.
    localStore.setItem(agreementKey, 'true');
    if (user?.mobile) onConfirm?.();
    else setAgreed(true);
  };
  // NEED_BIND_PHONE skips the agreement. Otherwise INIT shows the waiting list, and other statuses
  // show the agreement until it is given.
  const needsPhone = hasAgreed || status === AIApplyStatus.NEED_BIND_PHONE;
  return (
    <div className={classes.layer}>
      <section className={classes.dialog} role="dialog" aria-modal="true" aria-label="澜屿 AI">
        <button type="button" className={classes.close} aria-label="关闭" onClick={onClose}>
          <Icon icon={commonIcons.close} />
        </button>
        {!needsPhone && <Icon icon={textIcons.ai} size={48} className={classes.logo} />}
        {needsPhone ? (
          <PhoneBinding eventManager={eventManager} onConfirm={onConfirm} />
        ) : status === AIApplyStatus.INIT ? (
          <Waiting onClose={onClose} />
        ) : (
          <Agreement onAgree={agree} />
        )}
      </section>
    </div>
  );
}
