import { EventEmitter } from '../../../common/events/EventEmitter';

export interface EventStreamOptions {
  headers: Record<string, string>;
  body: string;
  credentials: RequestCredentials;
}

/** Cuts a stream of server-sent events into its events, however the pieces arrive. */
export class EventStreamReader {
  private rest = '';
  private event = '';
  private data: string[] = [];

  constructor(private readonly onEvent: (event: string, data: string) => void) {}

  push(piece: string): void {
    const text = this.rest + piece;
    // The other half of a line end may still come.
    const end = text.endsWith('\r') ? text.length - 1 : text.length;
    const lines = text.slice(0, end).split(/\r\n|\r|\n/);
    this.rest = lines.pop()! + text.slice(end);
    for (const line of lines) this.readLine(line.replace(/^\uFEFF/, ''));
  }

  private readLine(line: string): void {
    if (!line) {
      const { event, data } = this;
      this.event = '';
      this.data = [];
      if (data.length) this.onEvent(event || 'message', data.join('\n'));
      return;
    }
    const [, field, value = ''] = /^([^:]*)(?:: ?(.*))?$/s.exec(line)!;
    if (field === 'event') this.event = value;
    else if (field === 'data') this.data.push(value);
  }
}

/**
 * Posts a request and hands on the events of its answer by their names. "error" comes when the network or
 * the server fails, or when the stream ends; nothing comes after `close`.
 */
export class EventStream extends EventEmitter {
  private readonly abortion = new AbortController();

  constructor(address: string, options: EventStreamOptions) {
    super();
    void this.run(address, options);
  }

  close(): void {
    this.abortion.abort();
  }

  private async run(address: string, options: EventStreamOptions): Promise<void> {
    const { signal } = this.abortion;
    let status = 0;
    try {
      const response = await fetch(address, { ...options, method: 'POST', signal });
      status = response.status;
      if (response.ok && response.body) await this.read(response.body);
    } catch {
      // The user is told below; the reason may quote the request.
    }
    if (!signal.aborted) this.trigger('error', { status });
  }

  private async read(body: ReadableStream<Uint8Array<ArrayBuffer>>): Promise<void> {
    const { signal } = this.abortion;
    const events = new EventStreamReader((event, data) => {
      if (!signal.aborted) this.trigger(event, { data });
    });
    const pieces = body.pipeThrough(new TextDecoderStream()).getReader();
    for (;;) {
      const { done, value } = await pieces.read();
      if (done || signal.aborted) return;
      events.push(value);
    }
  }
}
