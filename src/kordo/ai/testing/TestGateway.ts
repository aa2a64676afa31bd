/*
 * Puts a recorder in place of window.fetch, which replies from prepared answers or opens a stream
 * that the test feeds by hand. The constructor also sets up platform, editor config, locale and
 * user info. The stream exists only once a completion request has come in, so a test first
 * triggers that, then calls send or say.
 */
import { vi } from 'vitest';
import { editorConfig } from '../../base/config/editorConfig';
import { platform } from '../../base/config/platform';
import { kordoL10n } from '../../base/l10n/localizer';
import { setUserInfo } from '../../base/store/actions';
import { dispatchToStore } from '../../base/store/editorStore';

export interface GatewayRequest {
  address: string;
  options: RequestInit & { headers: Record<string, string> };
  body: Record<string, string>;
}

const writingInterval = 1;

const ok = (data: object) => Response.json({ status: { code: 8200 }, data });

/** A writer that is still typing has had several turns, however slow the machine is. */
export async function typingTurns(): Promise<void> {
  for (let turn = 0; turn < 3; turn++) await new Promise(resolve => setTimeout(resolve, writingInterval));
}

/** For tests: stands where the gateway does. Answers are streamed piece by piece. */
export class TestGateway {
  readonly requests: GatewayRequest[] = [];
  /** Answers to plain requests, by the end of their path. */
  readonly answers: Record<string, () => Response | Promise<Response>> = {};
  /**
   * The controller of the latest stream; another completion request replaces it, and send and end
   * then reach the newer one.
   */
  private stream?: ReadableStreamDefaultController<Uint8Array>;

  constructor(user: { serviceHost?: string; authToken?: string } = {}) {
    platform.init('mac');
    editorConfig.init({
      rte: { locale: 'en', aiConfig: { helpMeWriteEnabled: true, clientEnabled: true, writingInterval } },
      env: { client: 'mac' },
      user: {},
    });
    kordoL10n.setLocale('en');
    dispatchToStore(setUserInfo({ serviceHost: 'notes.test', authToken: 'secret', ...user }));
    vi.spyOn(window, 'fetch').mockImplementation((address, options = {}) =>
      this.answer(String(address), options as GatewayRequest['options']),
    );
  }

  private async answer(address: string, options: GatewayRequest['options']): Promise<Response> {
    const body = options.body ? JSON.parse(String(options.body)) : undefined;
    this.requests.push({ address, options, body });
    // The first matching key in order of insertion wins, and the query plays no part. This comes
    // before the check for a stream, so an entry can also answer a completion request.
    const name = Object.keys(this.answers).find(end => new URL(address).pathname.endsWith(end));
    if (name) return this.answers[name]();
    if (!address.includes('completion-stream-v2')) return ok({});
    const stream = new ReadableStream<Uint8Array>({
      start: controller => {
        this.stream = controller;
        // An abort has to fail the reading too, as with a real fetch; otherwise the reader would
        // go on waiting for the next piece.
        options.signal?.addEventListener('abort', () => controller.error(new Error('aborted')));
      },
    });
    return new Response(stream);
  }

  sent(path: string): GatewayRequest[] {
    return this.requests.filter(({ address }) => address.includes(path));
  }

  async send(event: string, data: object | null = {}, code = 8200): Promise<void> {
    // The request may go out some time after the action that causes it, so this retries until a
    // stream is there.
    await vi.waitFor(() => {
      if (!this.stream) throw new Error('no request');
    });
    const message = JSON.stringify({ event, status: { code }, data });
    // The blank line ends a server-sent event. JSON escapes line breaks within the text, so the
    // data stays on one line.
    this.stream!.enqueue(new TextEncoder().encode(`event: ${event}\ndata: ${message}\n\n`));
    await typingTurns();
  }

  /** Says the whole answer. */
  async say(text: string): Promise<void> {
    await this.send('CONTENT', { text });
    await this.send('DONE');
  }

  end(): void {
    this.stream?.close();
  }
}
