/*
 * Connects the host with the message state in both directions. A call from the host is logged and
 * turned into an action, which the controller applies to the shared model; the states before and
 * after then go to each update handler, which works out what the host has to be told. Their
 * requests return through the `_client…` methods, which log and forward them. `initialize` with a
 * language has to come before the other calls can achieve anything, and one host call may dispatch
 * two actions in a row.
 */
import { errorText } from '../../common/log/errorText';
import type { Operations } from '../bridge/service';
import { toAnalyticsEvent } from '../content/conversions';
import { logApi, logError, setLogger } from '../environment/logger';
import { setConfig, setDebugParams } from '../environment/settings';
import type { MainAppV2, SharedAPIV2 } from '../records/CommunicationEngineClient';
import type {
  AnalyticsEvent,
  InitializeRequest,
  MessageRequest,
  MessageResponse,
  ShowRequest,
} from '../records/CommunicationEngineTypes';
import { MessageModel } from '../state/MessageModel';
import { HtmlFetchWorker } from '../updates/HtmlFetchWorker';
import { MessageShower } from '../updates/MessageShower';
import { PlacementsNotifier } from '../updates/PlacementsNotifier';
import { StateSaver } from '../updates/StateSaver';
import { SyncWorker } from '../updates/SyncWorker';
import type { UpdateHandler } from '../updates/UpdateHandler';
import * as actions from './actions';
import { StateController } from './StateController';
import { readUserActionPayload } from './userActionPayload';

/**
 * The engine's front. Each call of the host becomes an action of the state machine; the update
 * handlers then tell the host what follows, in their order.
 */
export class SharedAPI {
  private readonly _client: Operations<typeof MainAppV2>;
  /**
   * Shared by the controller, both workers and the other handlers, so they all work on the same
   * state.
   */
  private readonly _model: MessageModel;
  private readonly _syncWorker: SyncWorker;
  private readonly _htmlFetchWorker: HtmlFetchWorker;
  /**
   * The order here is the order in which the host hears of a change.
   */
  private readonly _updateHandlers: UpdateHandler[];
  private readonly _controller: StateController;

  constructor(client: Operations<typeof MainAppV2>) {
    // Set before anything else is built, so that later errors have somewhere to go. The logger
    // belongs to the module: the engine constructed last receives the records. A failing `log` has
    // to be swallowed because `_dispatchAction` logs inside its `catch`, and an exception there
    // would skip the remaining handlers.
    setLogger(record => {
      try {
        client.log(record);
      } catch {
        // There is nobody else to tell.
      }
    });
    this._client = client;
    this._model = new MessageModel();
    // The analytics events follow the sync that carries them; if the host throws on the sync, they
    // are not reported for that attempt.
    this._syncWorker = new SyncWorker(this._model, request => {
      this._clientSyncMessages(request);
      for (const event of request.events ?? []) this._clientSendAnalyticsEvent(toAnalyticsEvent(event));
    });
    this._htmlFetchWorker = new HtmlFetchWorker(this._model, uri => this._clientFetchHtml(uri));
    // Saving comes before syncing, so an event is handed to the host for storage before it leaves
    // for the service. When a message becomes visible, the host gets `saveState`, `syncMessages`
    // and `sendAnalyticsEvent`, in this order.
    this._updateHandlers = [
      new MessageShower(this._model, request => this._clientShow(request)),
      new StateSaver(this._model, state => this._clientSaveState(state)),
      new PlacementsNotifier(this._model, placements => this._clientPlacementsAvailable(placements)),
      this._htmlFetchWorker,
      this._syncWorker,
    ];
    this._controller = new StateController(this._model);
  }

  /** The service that the page offers to the host. */
  handler(): Operations<typeof SharedAPIV2> {
    // Bound, because the host calls these on the returned object, where `this` would have no model
    // and no controller.
    return {
      processServerResponse: this.processServerResponse.bind(this),
      placementIsVisible: this.placementIsVisible.bind(this),
      placementWasDismissed: this.placementWasDismissed.bind(this),
      placementWillNotBeVisible: this.placementWillNotBeVisible.bind(this),
      initialize: this.initialize.bind(this),
      requestPlacement: this.requestPlacement.bind(this),
      userAction: this.userAction.bind(this),
      htmlFetched: this.htmlFetched.bind(this),
    };
  }

  initialize(request: InitializeRequest = {}): void {
    // Comes before the language check, so debugging can be switched on even by a call that starts
    // nothing.
    if (request.debugParams) setDebugParams(request.debugParams);
    if (!request.uiLanguage) {
      logError('SharedAPI#initialize', 'language unset', request);
      // No action is dispatched, so the model stays as it was and the host may call again with a
      // language.
      return;
    }
    logApi('SharedAPI#initialize', request);
    // The defaults replace only what is undefined. `savedState` has none: undefined means that the
    // host has nothing saved.
    const {
      supportedPlacements = [],
      locale = 'en',
      clientType = 0,
      nativeClientVersion = 0,
      savedState,
      uiLanguage,
    } = request;
    this._dispatchAction(
      actions.init(supportedPlacements, locale, clientType, nativeClientVersion, savedState, uiLanguage),
    );
  }

  processServerResponse(response: MessageResponse = {}): void {
    logApi('SharedAPI#processServerResponse', response);
    // Applied before the answer is checked, so even one that matches no request in flight changes
    // the settings, such as the cooldown.
    if (response.config) setConfig(response.config);
    const [accepted, receivedEvents] = this._syncWorker.validateMessageResponse(response);
    // Messages and received events go into one action, so no handler sees the new messages beside
    // events that are already settled. An answer that is not accepted leaves the state alone.
    if (accepted) this._dispatchAction(actions.syncSuccess(response.messages ?? [], receivedEvents));
  }

  htmlFetched(uri = '', html = ''): void {
    logApi('SharedAPI#htmlFetched', uri, 'html.length:', html.length);
    // The worker is told before the dispatch because it is also an update handler and runs again
    // during it; by then it must know that this fetch has ended. Empty HTML stands for a failed
    // fetch and takes the same path.
    this._htmlFetchWorker.onFetchHtml(uri);
    this._dispatchAction(actions.htmlFetchSuccess(uri, html));
  }

  /**
   * The placement must be that of the current show. Another one makes the controller stop the
   * engine until the next `initialize`.
   */
  placementIsVisible(placement?: number): void {
    logApi('SharedAPI#placementIsVisible', placement);
    this._dispatchAction(actions.placementIsVisible(placement));
  }

  /**
   * Ends a show that never reached the screen; the message stays available and can be requested
   * again.
   */
  placementWillNotBeVisible(placement?: number): void {
    logApi('SharedAPI#placementWillNotBeVisible', placement);
    this._dispatchAction(actions.abortShow(placement));
  }

  placementWasDismissed(placement?: number): void {
    logApi('SharedAPI#placementWasDismissed', placement);
    this._dispatchAction(actions.placementDismissed(placement));
  }

  requestPlacement(placement?: number): void {
    logApi('SharedAPI#requestPlacement', placement);
    // A host that never answered the last show has dropped it: the engine would wait for ever.
    const unanswered = this._controller.getUnansweredShow();
    // Uses the placement of the old show, as the requested one may differ and a mismatch would
    // stop the engine. With 0 unanswered and 1 requested, the actions are abort 0 and then request
    // 1.
    if (unanswered) this._dispatchAction(actions.abortShow(unanswered.placement));
    this._dispatchAction(actions.requestPlacement(placement));
  }

  userAction(placement?: number, payload = ''): void {
    logApi('SharedAPI#userAction', placement, payload);
    // Throws on a payload that is no encoded object, before anything is dispatched or closed.
    const { e: eventName, d: dismiss } = readUserActionPayload(payload);
    // The event goes first, while the message it belongs to is still showing. An empty name or one
    // that is no text is skipped without an error.
    if (typeof eventName === 'string' && eventName)
      this._dispatchAction(actions.saveEvent(placement, eventName));
    // Only a real `true` closes; a 1 does not. The host is told directly, since no update handler
    // asks it to close a message.
    if (dismiss === true) {
      this._clientDismissMessage(placement);
      this._dispatchAction(actions.placementDismissed(placement));
    }
  }

  private _dispatchAction(action: actions.Action): void {
    // Taken before the action, because the handlers find out what to do by comparing the two
    // states.
    const previousState = this._model.getState();
    this._controller.onAction(action);
    const newState = this._model.getState();
    // The `try` is inside the loop, so a handler that fails does not keep the others from running:
    // if `saveState` throws, placements, fetches and syncs still follow. An error in the
    // controller itself is not caught here and reaches the caller.
    for (const handler of this._updateHandlers)
      try {
        handler.onUpdate(previousState, newState);
      } catch (error) {
        // A device that is full can save nothing. Its user still has to be able to close a message.
        logError('The host failed:', errorText(error));
      }
  }

  private _clientDismissMessage(placement: number | undefined): void {
    // Logged before the call, here and in the methods below, so a call on which the host throws
    // still leaves a trace.
    logApi('MainApp#dismissMessage', placement);
    this._client.dismissMessage(placement);
  }

  private _clientSaveState(state: string): void {
    logApi('MainApp#saveState', state);
    this._client.saveState(state);
  }

  private _clientShow(request: ShowRequest): void {
    logApi('MainApp#show', request);
    this._client.show(request);
  }

  private _clientFetchHtml(uri: string): void {
    logApi('MainApp#fetchHtml', uri);
    this._client.fetchHtml(uri);
  }

  private _clientSendAnalyticsEvent(event: AnalyticsEvent): void {
    logApi('MainApp#sendAnalyticsEvent', event);
    this._client.sendAnalyticsEvent(event);
  }

  private _clientSyncMessages(request: MessageRequest): void {
    logApi('MainApp#syncMessages', request);
    this._client.syncMessages(request);
  }

  private _clientPlacementsAvailable(placements: number[]): void {
    logApi('MainApp#placementsAvailable', placements);
    this._client.placementsAvailable(placements);
  }
}
