import type { KeptRange } from '../base/document/keptRanges';
import { noteLives } from '../base/editor/noteLives';

/**
 * What the host was asked for, and where it belongs. Until the answer comes the note may change or go, and
 * the writer be elsewhere; it may come more than once, or never.
 */
export class HostRequest {
  isAnswered = false;
  private readonly note = noteLives.current;

  constructor(readonly place: KeptRange) {}

  get isForEarlierNote(): boolean {
    return this.note !== noteLives.current;
  }
}
