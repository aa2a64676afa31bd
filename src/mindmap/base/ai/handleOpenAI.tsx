import { localStore } from '../../../common/storage/localStore';
import { AIApply, AIApplyStatus, agreementKey } from './AIApply';
import { getAIRegistrationStatus } from './accountServices';
import { aiWork, type ModalRoot, modalRoot as root } from './aiWork';

interface OpenAIOptions {
  /** Goes on once the user may use the AI; the root that the questions stood in is then free. */
  callback: (root: ModalRoot) => void;
  eventManager: { dispatch(event: string, info: object): void };
  user?: { mobile?: string };
}

/** Lets the user through to the AI, after whatever the service still asks of them. */
export async function handleOpenAI({ callback, eventManager, user }: OpenAIOptions): Promise<void> {
  let answer: Awaited<ReturnType<typeof getAIRegistrationStatus>>;
  try {
    answer = await aiWork().inTime(getAIRegistrationStatus());
  } catch {
    eventManager.dispatch('notify', { info: '很抱歉，暂时没有反馈有效结果，请稍后重试' });
    return;
  }
  if (answer?.status?.code !== 200) return;
  const { INIT, APPROVED, NOT_EXIST, NEED_BIND_PHONE } = AIApplyStatus;
  const status = answer.data?.status;
  if (status !== INIT && status !== APPROVED && status !== NOT_EXIST) return;

  const hasAgreed = localStore.getItem(agreementKey) === 'true';
  if (status !== INIT && hasAgreed && user?.mobile) {
    callback(root);
    return;
  }
  const shown = status === INIT ? INIT : hasAgreed ? NEED_BIND_PHONE : APPROVED;
  root.render(
    <AIApply
      key={shown}
      status={shown}
      user={user}
      eventManager={eventManager}
      onClose={root.unmount}
      onConfirm={() => callback(root)}
    />,
  );
}
