/*
 * Hands the chosen message to the host at the moment when the engine enters CLIENT_SHOULD_SHOW.
 * Further updates within that state don't ask again, so the message must be in the model before
 * the update that brings the change.
 */
import { logError } from '../environment/logger';
import { CommEnginePriority, type ShowRequest } from '../records/CommunicationEngineTypes';
import { EngineState } from '../state/EngineState';
import type { MessageModel } from '../state/MessageModel';
import type { UpdateHandler } from './UpdateHandler';

export class MessageShower implements UpdateHandler {
  constructor(
    private readonly model: MessageModel,
    private readonly show: (request: ShowRequest) => void,
  ) {}

  onUpdate(previousState: EngineState, newState: EngineState): void {
    if (newState === previousState || newState !== EngineState.CLIENT_SHOULD_SHOW) return;
    const message = this.model.getMessageToShow();
    if (!message) {
      logError('message should be set in MessageShower');
      return;
    }
    const { placement, content } = message;
    // The HTML is filled in by the model's getPotentialMessages and cleared when its template is
    // replaced, so it can still be undefined here.
    if (content.html) this.show({ placement, html: content.html, priority: CommEnginePriority.SUITABLE });
    else logError('HTML not set on prepared message', message);
  }
}
