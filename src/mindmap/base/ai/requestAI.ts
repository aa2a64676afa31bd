/*
 * Opens an event stream to the AI gateway and turns its messages into status changes and listener
 * calls. A request goes from 'connecting' through 'content' to 'done', and a failure is told to
 * the error listener before 'done'. finish is the shared way out for the timeout, an error and the
 * end of the answer; aiWork gets the bare close instead, so an end from there reports no 'done'.
 * An empty desc returns without a status.
 */
import { AIErrorCode } from '../../../common/ai/AIErrorCode';
import { aiWork } from './aiWork';
import { getServiceBaseUrl } from './getServiceBaseUrl';

export type AIStatus = 'connecting' | 'content' | 'done';

export interface AIAnswerPiece {
  data: { text?: string | null; blocked_words?: { matchItem: string }[] | null; finish_reason?: string };
  requestId: string;
}

export interface AIListeners {
  open?: (event: Event) => void;
  message?: (piece: AIAnswerPiece) => void;
  /** A code of the service, or the event of a broken connection. */
  error?: (reason: number | Event) => void;
}

export interface AIRequest {
  desc?: string;
  /** The answer so far, when more of it is wanted. */
  continueAfter?: string;
  auth?: string;
  hostName?: string;
  platform?: 'zentova' | 'app';
  onStatusChange?: (status: AIStatus) => void;
  listeners?: AIListeners;
}

const success = AIErrorCode.SUCCESS;
const openingTime = 120_000;
export const appTypes = { zentova: 11, app: 0 };

/** Holds the latest running answer, for the host's scripts. */
const page = globalThis as { aiEventSource?: EventSource | null };

function base64(bytes: Uint8Array): string {
  const text = btoa(Array.from(bytes, byte => String.fromCharCode(byte)).join(''));
  // Makes the text fit for a query without escaping: the bytes FB FF give "+/8=", which becomes
  // "-_8".
  return text.replaceAll('+', '-').replaceAll('/', '_').replace(/=+$/, '');
}

/**
 * btoa throws on characters above 255, so the JSON is turned into UTF-8 bytes first.
 */
export const urlSafeBase64Encode = (value: unknown): string =>
  base64(new TextEncoder().encode(JSON.stringify(value)));

function parse(data: string) {
  try {
    return JSON.parse(data);
  } catch {
    return undefined;
  }
}

/** Has the service write an outline, as lists in HTML, and hands it on piece by piece. */
export function requestAI({
  desc = '',
  continueAfter = '',
  auth = '',
  hostName = '',
  platform = 'zentova',
  onStatusChange,
  listeners = {},
}: AIRequest): void {
  if (!desc) return;
  onStatusChange?.('connecting');
  const base = getServiceBaseUrl(hostName);
  if (!base) {
    listeners.error?.(new Event('error'));
    onStatusChange?.('done');
    return;
  }
  const requestId = base64(crypto.getRandomValues(new Uint8Array(16)));
  const query = [
    `app_type=${appTypes[platform]}`,
    `request_id=${requestId}`,
    'scenario_name=outline-with-li-tag',
    `description=${urlSafeBase64Encode({ input: desc, continueAfter })}`,
    ...(auth ? [`auth=${auth}`] : []),
  ].join('&');
  const stream = new EventSource(`${base}/third/ai-gateway/text-completion-stream?${query}`, {
    withCredentials: !auth,
  });
  page.aiEventSource = stream;

  const close = () => {
    clearTimeout(timer);
    // A later request may have put its own stream here, which must stay.
    if (page.aiEventSource === stream) page.aiEventSource = null;
    stream.onopen = stream.onmessage = stream.onerror = null;
    stream.close();
  };
  const untie = aiWork().onEnd(close);
  const finish = () => {
    untie();
    close();
    onStatusChange?.('done');
  };
  // Limits the opening to two minutes; onopen stops the timer, so a long answer isn't cut off.
  // Running out gives 'done' without an error.
  const timer = setTimeout(finish, openingTime);

  stream.onopen = event => {
    clearTimeout(timer);
    listeners.open?.(event);
  };
  stream.onmessage = ({ data }) => {
    onStatusChange?.('content');
    const message = parse(data);
    if (!message) return;
    const code = message.status?.code;
    if (code !== success) {
      listeners.error?.(code);
      finish();
    } else if (message.event === 'DONE') finish();
    else if (message.event === 'CONTENT') {
      listeners.message?.({ data: message.data ?? {}, requestId });
      // The last piece may carry text as well, so it is handed on before the stream closes.
      if (message.data?.finish_reason) finish();
    }
  };
  // An EventSource may reconnect by itself after a break, which would send the request again;
  // finish closes it first.
  stream.onerror = event => {
    listeners.error?.(event);
    finish();
  };
}
