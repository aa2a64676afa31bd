import { EngineState } from '../state/EngineState';
import type { MessageModel } from '../state/MessageModel';
import type { UpdateHandler } from './UpdateHandler';

export class StateSaver implements UpdateHandler {
  private _lastSentState: string | undefined;

  constructor(
    private readonly model: MessageModel,
    private readonly save: (state: string) => void,
  ) {}

  onUpdate(previousState: EngineState, newState: EngineState): void {
    // An engine that is off has changed nothing, and may not have loaded what the host keeps.
    if (previousState === EngineState.OFF && newState === EngineState.OFF) return;
    const state = this.model.dumpState();
    if (state === this._lastSentState) return;
    this.save(state);
    this._lastSentState = state;
  }
}
