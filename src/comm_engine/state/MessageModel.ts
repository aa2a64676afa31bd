import { errorText } from '../../common/log/errorText';
import { fromThriftInAppMessage, type PendingEvent, type PotentialMessage } from '../content/conversions';
import { finishHtml } from '../content/finishHtml';
import { logData, logError } from '../environment/logger';
import { getServiceCooldownMillis, setConfig } from '../environment/settings';
import { now } from '../environment/time';
import {
  CommEngineEventType,
  type InAppMessage,
  type InAppMessageIdentifier,
} from '../records/CommunicationEngineTypes';
import { type EngineState, INITIAL_STATE } from './EngineState';
import { readSavedState, writeSavedState } from './savedState';

/** The engine's memory: its state, messages, events and times. */
export class MessageModel {
  private state: EngineState = INITIAL_STATE;

  private supportedPlacements: number[] = [];
  private locale = '';
  private clientType = 0;
  private nativeClientVersion = 0;
  private uiLanguage = '';

  private messages: PotentialMessage[] = [];
  private templates = new Map<string, string>();
  private events: PendingEvent[] = [];
  /**
   * The service may list a message that the user closed until it has learned of that, or longer. It
   * isn't shown again before the service has once left it out.
   */
  private dismissedKeys = new Set<string>();

  private messageToShow: PotentialMessage | null = null;
  private placementForLastSecondCheck: number | null = null;
  private lastSyncSuccessTime = 0;
  private lastDismissTime = 0;

  /** Restores what an earlier `dumpState` wrote. Without a readable one the engine starts afresh. */
  loadState(savedState: Uint8Array | undefined): void {
    if (!savedState?.length) return;
    try {
      const saved = readSavedState(savedState);
      this.messages = saved.messages;
      this.templates = saved.templates;
      // After a stop within the page's life, the request in flight still knows these records.
      const known = new Map(this.events.map(event => [JSON.stringify(event), event]));
      this.events = saved.events.map(event => known.get(JSON.stringify(event)) ?? event);
      this.dismissedKeys = saved.dismissedKeys;
      // A device's clock can have been set back: a cooldown from the future would not end.
      this.lastDismissTime = Math.min(saved.lastDismissTime, now());
      setConfig(saved);
      logData('Loaded messages:', this.getPotentialMessageIdentifiers());
    } catch (error) {
      logError("Saved state can't be read:", errorText(error));
    }
  }

  /** The text to be saved. Equal states give equal texts. */
  dumpState(): string {
    const { messages, templates, events, dismissedKeys, lastDismissTime } = this;
    const cooldownPeriodMillis = getServiceCooldownMillis();
    return writeSavedState({
      messages,
      templates,
      events,
      dismissedKeys,
      lastDismissTime,
      cooldownPeriodMillis,
    });
  }

  initialize(
    placements: number[],
    locale: string,
    clientType: number,
    nativeClientVersion: number,
    uiLanguage: string,
  ): void {
    this.supportedPlacements = placements;
    this.locale = locale;
    this.clientType = clientType;
    this.nativeClientVersion = nativeClientVersion;
    this.uiLanguage = uiLanguage;
  }

  getState = (): EngineState => this.state;
  setState(state: EngineState): void {
    this.state = state;
  }

  getSupportedPlacements = (): number[] => this.supportedPlacements;
  getLocale = (): string => this.locale;
  getClientType = (): number => this.clientType;
  getNativeClientVersion = (): number => this.nativeClientVersion;
  getUiLanguage = (): string => this.uiLanguage;

  /** Takes the service's list as the new set of held messages. */
  updatePotentialMessages(messages: InAppMessage[]): void {
    const held = new Map(this.messages.map(message => [message.key, message]));
    this.messages = messages.flatMap(
      message => fromThriftInAppMessage(message, held.get(message.key ?? '')) ?? [],
    );

    const listed = new Set(messages.map(message => message.key));
    for (const { type, messageKey } of this.events)
      if (type === CommEngineEventType.DISMISS) listed.add(messageKey);
    this.dismissedKeys = new Set([...this.dismissedKeys].filter(key => listed.has(key)));

    // An empty template is a fetch that failed; it is due again now that the service can be reached.
    const used = new Set(this.messages.map(message => message.content.templateUri));
    for (const [uri, html] of this.templates) if (!html || !used.has(uri)) this.templates.delete(uri);
    logData('Messages:', this.getPotentialMessageIdentifiers());
  }

  /** The messages that may be shown now, in the service's order. */
  getPotentialMessages(): PotentialMessage[] {
    const time = now();
    return this.messages.filter(
      message => time < message.expires && !this.dismissedKeys.has(message.key) && this.finishedHtml(message),
    );
  }

  private finishedHtml({ content }: PotentialMessage): string | undefined {
    const template = this.templates.get(content.templateUri);
    if (template && content.html === undefined)
      content.html = finishHtml(template, content.contentVariablesJson, this.clientType);
    return content.html;
  }

  getPotentialMessageIdentifiers(): InAppMessageIdentifier[] {
    return this.messages.map(({ key }) => ({ key }));
  }

  /** Drops a message that the user has dismissed. */
  forgetMessage(key: string): void {
    this.messages = this.messages.filter(message => message.key !== key);
    this.dismissedKeys.add(key);
  }

  addEvent(event: PendingEvent): void {
    this.events.push(event);
  }

  getEvents = (): readonly PendingEvent[] => this.events;

  /** Removes these very records: one recorded since may look the same. */
  removeEvents(events: PendingEvent[]): void {
    this.events = this.events.filter(event => !events.includes(event));
  }

  setMessageHtml(uri: string, html: string): void {
    // Templates are requested twice, and one of the two may fail.
    if (!html && this.templates.get(uri)) return;
    this.templates.set(uri, html);
    for (const { content } of this.messages) if (content.templateUri === uri) content.html = undefined;
  }

  isHtmlFetched = (uri: string): boolean => this.templates.has(uri);

  getUnfetchedTemplateUris(): string[] {
    return this.messages
      .filter(message => !this.dismissedKeys.has(message.key))
      .map(message => message.content.templateUri)
      .filter(templateUri => !this.isHtmlFetched(templateUri));
  }

  getMessageToShow = (): PotentialMessage | null => this.messageToShow;
  setMessageToShow(message: PotentialMessage | null): void {
    this.messageToShow = message;
  }

  getPlacementForLastSecondCheck = (): number | null => this.placementForLastSecondCheck;
  setPlacementForLastSecondCheck(placement: number | null): void {
    this.placementForLastSecondCheck = placement;
  }

  getLastSyncSuccessTime = (): number => this.lastSyncSuccessTime;
  setLastSyncSuccessTime(time: number): void {
    this.lastSyncSuccessTime = time;
  }

  getLastDismissTime = (): number => this.lastDismissTime;
  setLastDismissTime(time: number): void {
    this.lastDismissTime = time;
  }
}
