import { type BinaryProtocol, type MessageHeader, MessageType } from './BinaryProtocol';
import { i32, record, string, type ValueOf, type WireType } from './wireTypes';

/** An operation, as the type of its arguments: a record with ids from 1 on, in the order listed. */
export type Operation<Args extends unknown[]> = WireType<Args>;
export type Service = Record<string, Operation<unknown[]>>;

/**
 * A service's operations as functions: those that call the other side, and those that serve it. An
 * argument without a value stays out of the message.
 */
export type Operations<S extends Service> = {
  [Name in keyof S]: S[Name] extends Operation<infer Args> ? (...args: Partial<Args>) => void : never;
};

export function operation<Args extends unknown[]>(
  ...types: { [Index in keyof Args]: WireType<Args[Index]> }
): Operation<Args> {
  const fields = record(
    Object.fromEntries(types.map((type, index) => [index, [index + 1, type] as const])),
  ) as WireType<Record<number, unknown>>;
  return {
    code: fields.code,
    write: (protocol, args) => fields.write(protocol, args),
    read(protocol) {
      const args = fields.read(protocol);
      return types.map((_, index) => args?.[index]) as Args;
    },
  };
}

export function makeClient<S extends Service>(service: S, protocol: BinaryProtocol): Operations<S> {
  let sequenceId = 0;
  const call = (name: string, type: Operation<unknown[]>, args: unknown[]) => {
    sequenceId = (sequenceId + 1) | 0;
    protocol.sendMessage({ type: MessageType.CALL, name, sequenceId }, () => type.write(protocol, args));
  };
  const operations = Object.entries(service).map(([name, type]) => [
    name,
    (...args: unknown[]) => call(name, type, args),
  ]);
  return Object.fromEntries(operations);
}

const applicationException = record({ message: [1, string], type: [2, i32] });
const internalError = 6;

/** The function that reads one message from the protocol and runs the operation that it calls. */
export function makeProcessor<S extends Service>(
  service: S,
  handler: Operations<S>,
  protocol: BinaryProtocol,
): () => void {
  const operations = new Map(Object.entries(service));
  const answer = (sequenceId: number, exception: ValueOf<typeof applicationException>) =>
    protocol.sendMessage({ type: MessageType.EXCEPTION, name: '', sequenceId }, () =>
      applicationException.write(protocol, exception),
    );
  const answerError = (sequenceId: number, error: unknown) =>
    answer(sequenceId, {
      message: error instanceof Error ? error.message : String(error),
      type: internalError,
    });

  return () => {
    let header: MessageHeader;
    try {
      header = protocol.readMessageBegin();
    } catch (error) {
      answerError(-1, error);
      return;
    }
    const { type, name, sequenceId } = header;
    const called = operations.get(name);
    if (type !== MessageType.CALL)
      answer(sequenceId, {
        message: `Server expects CALL but received unsupported message type: ${type}`,
      });
    else if (!called) answer(sequenceId, { message: `Unrecognized method name: ${name}` });
    else
      try {
        handler[name](...(called.read(protocol) ?? []));
      } catch (error) {
        answerError(sequenceId, error);
      }
  };
}
