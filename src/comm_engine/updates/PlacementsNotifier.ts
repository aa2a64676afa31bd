/*
 * After an update, derives the placements from the messages that may be shown now and tells the
 * host only if the list differs from the one sent last. Nothing here runs on a timer: a message
 * that expires or a cooldown that ends is noticed at the next update.
 */
import { deepEqual } from '../../common/data/deepEqual';
import { getCooldownPeriodMillis } from '../environment/settings';
import { isInCooldownPeriod, now } from '../environment/time';
import { EngineState } from '../state/EngineState';
import type { MessageModel } from '../state/MessageModel';
import type { UpdateHandler } from './UpdateHandler';

/** Filters a list down to the first occurrence of each value. */
const uniqueArrayFilterer = <T>(value: T, index: number, list: T[]): boolean => list.indexOf(value) === index;

/** Keeps the host informed for which placements there is a message. */
export class PlacementsNotifier implements UpdateHandler {
  private _lastSentPlacements: number[] | undefined;

  constructor(
    private readonly model: MessageModel,
    private readonly notify: (placements: number[]) => void,
  ) {}

  onUpdate(previousState: EngineState, newState: EngineState): void {
    if (previousState === EngineState.OFF && newState === EngineState.OFF) return;
    const placements = this.availablePlacements();
    if (deepEqual(placements, this._lastSentPlacements)) return;
    // Recorded only after the call: if the host's callback throws, the next update tries again.
    this.notify(placements);
    this._lastSentPlacements = placements;
  }

  private availablePlacements(): number[] {
    // During the cooldown the list is empty, which also withdraws placements announced earlier.
    if (isInCooldownPeriod(this.model.getLastDismissTime(), getCooldownPeriodMillis(), now())) return [];
    return this.model
      .getPotentialMessages()
      .map(message => message.placement)
      .filter(uniqueArrayFilterer);
  }
}
