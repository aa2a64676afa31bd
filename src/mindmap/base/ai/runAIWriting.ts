import { AIErrorCode } from '../../../common/ai/AIErrorCode';
import { isDesktopClient } from '../platform';
import type { StringTable } from '../texts/StringTable';
import { tellUser } from '../ui/tellUser';
import { aiWork } from './aiWork';
import { answerText, messageKey } from './answerText';
import { requestAI } from './requestAI';
import { hasRequestsLeft } from './requestCounter';

export interface AIWriting {
  /** What is sent. */
  text: string;
  auth: string;
  hostName: string;
  platform: string;
  /** Passes messages to the host, where the page shows none. */
  dispatch(event: string, info: object): void;
  i18n: Pick<StringTable, 'getString'>;
  /** Gets the whole answer, or what came before an error: lists in HTML, or nothing. */
  onAnswer(answer: string): void;
}

const limited = AIErrorCode.EXCEED_REQUEST_LIMIT;

/** The AI item of the open text box says how the writing stands. */
const aiItem = () => document.querySelector('[name="SelectedMenuContainer"] #AI');

/** Has the AI go on from a text. One answer at a time comes to each text box. */
export async function runAIWriting(options: AIWriting): Promise<void> {
  const { text, auth, hostName, i18n, onAnswer } = options;
  const isDesktop = isDesktopClient(options.platform);
  const platform = isDesktop ? 'app' : 'zentova';
  const item = aiItem();
  const textEl = item?.querySelector('span');
  const imageEl = item?.querySelector('img');
  if (imageEl?.classList.contains('rotation-animation')) return;
  const show = (isWriting: boolean) => {
    imageEl?.classList.toggle('rotation-animation', isWriting);
    if (textEl) textEl.textContent = i18n.getString(isWriting ? 'AI.writing' : 'AI.title');
  };

  const desc = text.replaceAll('\n', '');
  if (!desc) return;
  show(true);
  if (!(await aiWork().inTime(hasRequestsLeft({ auth, hostName, platform })))) {
    show(false);
    tellUser(options, i18n.getString('AI.service.limited'));
    return;
  }
  const pieces: string[] = [];
  requestAI({
    desc,
    auth,
    hostName,
    platform,
    listeners: {
      message: ({ data }) => pieces.push(answerText(data)),
      error(reason) {
        if (reason !== limited) tellUser(options, i18n.getString(messageKey(reason)));
        else if (isDesktop) tellUser(options, i18n.getString('AI.service.limited'));
      },
    },
    onStatusChange(status) {
      if (status !== 'done') return;
      show(false);
      onAnswer(pieces.join(''));
    },
  });
}
