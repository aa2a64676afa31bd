/*
 * Turns log calls into one-line records for a single shared sink, which drops them until
 * `setLogger` replaces it. Topics are looked up at each call, so a switch works at once.
 */
import { isLoggingTopicEnabled, type LogTopic } from './settings';

const longestText = 1000;

let sink: (record: string) => void = () => {};

/** Sends every log record to `newSink` from now on. */
export function setLogger(newSink: (record: string) => void): void {
  sink = newSink;
}

const shorten = (text: string): string =>
  text.length > longestText ? `${text.slice(0, longestText)}… (${text.length} characters)` : text;

/**
 * `JSON.stringify` throws on a bigint and would write a `Uint8Array` out byte by byte, so both are
 * replaced first.
 */
function plainValue(_: string, value: unknown): unknown {
  if (typeof value === 'string') return shorten(value);
  if (typeof value === 'bigint') return String(value);
  return value instanceof Uint8Array ? `${value.length} bytes` : value;
}

function write(kind: string, parts: unknown[]): void {
  const texts = parts.map(part =>
    typeof part === 'string' ? shorten(part) : JSON.stringify(part, plainValue),
  );
  // An undefined part stays undefined in `texts`, and `join` writes it as empty text after its
  // space.
  sink([`[${kind}]`, ...texts].join(' '));
}

const topicLogger =
  (topic: LogTopic) =>
  (...parts: unknown[]): void => {
    if (isLoggingTopicEnabled(topic)) write(topic, parts);
  };

export const logApi = topicLogger('api');
export const logData = topicLogger('data');
export const logState = topicLogger('state');
export const logSync = topicLogger('sync');

/** Errors are written whatever the topics say. */
export const logError = (...parts: unknown[]): void => write('error', parts);
