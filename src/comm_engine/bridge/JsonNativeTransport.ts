/** Carries values to the host as JSON text, each at once, and reads a received text piece by piece. */
export class JsonNativeTransport {
  private received = '';
  private position = 0;

  constructor(private readonly notify: (text: string) => void) {}

  open(): void {}
  close(): void {}
  flush(): void {}
  send(): void {}

  write(value: unknown): void {
    this.notify(JSON.stringify(value));
  }

  receive(text: string): void {
    this.received = text;
    this.position = 0;
  }

  read(length: number): string {
    const start = this.position;
    this.position += length;
    return this.received.slice(start, this.position);
  }

  readAll(): string {
    return this.received;
  }

  reset(): void {
    this.receive('');
  }
}
