/*
 * Tracks which other devices have the note open. Opening the socket sends an announcement; those
 * who hear it add the sender and echo back, so both sides learn of each other. Two timers then run
 * on: one sends heartbeats, the other counts checks without a sign of life and finally drops the
 * silent device. Incoming events pass through wrapped handlers, and the hub reports the list
 * onward only when its visible part differs.
 */
import { createDecoder, type Decoder, readVarString, readVarUint, readVarUint8Array } from 'lib0/decoding';
import { createEncoder, toUint8Array, writeVarString, writeVarUint, writeVarUint8Array } from 'lib0/encoding';
import { ProtocolPlugin } from '../../../common/collab/ProtocolPlugin';
import { getLogger } from '../../../common/log/loggers';
import {
  type Collaborator,
  CollaboratorController,
  CollaboratorStatus,
  onlineEvents,
  UserType,
} from './CollaboratorController';

const log = getLogger('onlineCheck');

const messageKinds = { userStatus: 0, setOnlineCheckConfig: 1 } as const;

/** In the order in which the service sends them. */
const canBeCustomizedConfig = [
  'heartBeatInterval',
  'maybeOfflineCheckTimes',
  'offlineCheckTimes',
  'onlineCheckInterval',
] as const;
type Setting = (typeof canBeCustomizedConfig)[number];

const needToBeDecorateMethod = ['onEnter', 'onResponse', 'onReceiveHeartBeat', 'onOffline'] as const;
type EventMethod = (deviceID: string, clientID: number, userID: number | undefined, userType: number) => void;

/** What the host can see of a list. */
const visible = (list: readonly Collaborator[]) =>
  JSON.stringify(list.map(({ lostTimesInOnePeriod: _, ...shown }) => shown));

/** Keeps the list of those who have the note open too: they announce themselves, and answer heartbeats. */
export class OnlineCheckProtocol extends ProtocolPlugin {
  readonly TYPE_ID = 5;
  override readonly waitsInPause = true;
  /**
   * Keyed by device ID, so several clients of one device share an entry and the latest to announce
   * itself replaces the others.
   */
  readonly knownCollaborators = new Map<string, Collaborator>();
  heartBeatInterval = 30_000;
  onlineCheckInterval = 30_000;
  maybeOfflineCheckTimes = 2;
  offlineCheckTimes = 5;

  private readonly hub = CollaboratorController.forceCreateInstance();
  private readonly userType: number;
  private checkTimer: ReturnType<typeof setTimeout>;
  private heartBeatTimer: ReturnType<typeof setTimeout>;
  /**
   * The visible list as last reported, in JSON. It is unset at first, so even an empty list is
   * told once.
   */
  private lastTold?: string;

  constructor(
    private readonly userDeviceID: string,
    private readonly clientID: number,
    private readonly userID: number,
    private readonly colorOf: (userDeviceID: string) => string,
    onChange: (list: Collaborator[]) => void,
    autoStart = true,
  ) {
    super(autoStart);
    this.userType = userID > 0 ? UserType.qzUser : UserType.anonymity;
    // Both timers are timeouts that set themselves anew, so an interval changed by the service
    // applies from the next round.
    this.checkTimer = setTimeout(() => this.onlineCheckHandler(), this.onlineCheckInterval);
    this.heartBeatTimer = setTimeout(() => this.broadcastHeartBeat(), this.heartBeatInterval);
    // The handlers are fields and exist by now. They must be wrapped before a message arrives, as
    // readUserStatus looks them up by name on each call.
    this.decorateMethod(needToBeDecorateMethod);
    this.hub.on('needToRespond', () => this.sendMessage(this.encodeOnlineEchoMessage()));
    this.hub.on('broadcastHeartBeat', () => this.sendMessage(this.encodeHeartBeatMessage()));
    this.hub.on('change', list => {
      // Compares text and not objects, because the records are changed in place. The count of lost
      // checks is left out, or every check would report a change.
      const shown = visible(list);
      if (shown === this.lastTold) return;
      this.lastTold = shown;
      onChange(list);
    });
  }

  onOpen(): void {
    this.sendMessage(this.encodeOnlineMessage());
  }

  onClose(): void {}

  onProtocolReadMessage(reader: Decoder): void {
    const message = createDecoder(readVarUint8Array(reader));
    const kind = readVarUint(message);
    if (kind === messageKinds.userStatus) this.readUserStatus(message);
    else if (kind === messageKinds.setOnlineCheckConfig)
      for (const name of canBeCustomizedConfig) this.setOnlineCheckConfig(name, readVarUint(message));
  }

  private readUserStatus(message: Decoder): void {
    const event = readVarUint(message);
    const clientID = readVarUint(message);
    const deviceID = readVarString(message);
    const userType = readVarUint(message);
    // Only a qzUser has its ID read. Others send a 0 in that place, which can stay unread because
    // it is the last field.
    const userID = userType === UserType.qzUser ? readVarUint(message) : undefined;
    // An unknown event code finds no method name and is logged, and the list stays as it was.
    const method = this.hub.methodMap[event as keyof CollaboratorController['methodMap']];
    if (method) this[method](deviceID, clientID, userID, userType);
    else log.error('unhandled event type!!!');
  }

  /**
   * Adds the newcomer first and then answers, so that it learns of this device too.
   */
  onEnter: EventMethod = (...who) => {
    this.remember(...who);
    this.hub.emit('needToRespond');
  };

  /**
   * An echo isn't answered, otherwise two devices would go on replying to each other.
   */
  onResponse: EventMethod = (...who) => this.remember(...who);

  /** One whose announcement was missed is left out until it announces itself again. */
  onReceiveHeartBeat: EventMethod = deviceID => {
    const known = this.knownCollaborators.get(deviceID);
    if (known) known.lostTimesInOnePeriod = 0;
  };

  onOffline: EventMethod = deviceID => {
    this.knownCollaborators.delete(deviceID);
  };

  /** The user's own device isn't listed; all else that is heard may change the list. */
  decorateMethod(names: readonly (typeof needToBeDecorateMethod)[number][]): void {
    for (const name of names) {
      // Holds the original handler before the field is overwritten; reading it inside the wrapper
      // would make the wrapper call itself.
      const method = this[name];
      this[name] = (deviceID, ...rest) => {
        if (deviceID === this.userDeviceID) return;
        method(deviceID, ...rest);
        this.emitChange();
      };
    }
  }

  onlineCheckHandler(): void {
    // With the defaults 2 and 5 and no sign of life, the count goes 0, 1, 2, 3. The fourth check
    // finds 3, which is more than 2, and sets noResponse; the sixth finds 5 and removes the
    // device. Deleting from a Map during its iteration is allowed.
    for (const [deviceID, collaborator] of this.knownCollaborators) {
      const missed = collaborator.lostTimesInOnePeriod;
      if (missed >= this.offlineCheckTimes) this.knownCollaborators.delete(deviceID);
      else {
        collaborator.lostTimesInOnePeriod = missed + 1;
        if (missed > this.maybeOfflineCheckTimes) collaborator.status = CollaboratorStatus.noResponse;
      }
    }
    this.emitChange();
    this.checkTimer = setTimeout(() => this.onlineCheckHandler(), this.onlineCheckInterval);
  }

  broadcastHeartBeat(): void {
    this.hub.emit('broadcastHeartBeat');
    this.heartBeatTimer = setTimeout(() => this.broadcastHeartBeat(), this.heartBeatInterval);
  }

  setOnlineCheckConfig(name: Setting, value: unknown): void {
    const number = Number(value);
    // Zero and anything that isn't a number keep the current value, so a zero interval can't make
    // a timer run without pause.
    if (canBeCustomizedConfig.includes(name) && number) this[name] = number;
  }

  encodeOnlineMessage = () => this.encodeMessage(onlineEvents.online);
  encodeOnlineEchoMessage = () => this.encodeMessage(onlineEvents.onlineEcho);
  encodeHeartBeatMessage = () => this.encodeMessage(onlineEvents.heartbeat);

  /**
   * The order of the fields must match readUserStatus, with the message kind in front for
   * onProtocolReadMessage.
   */
  encodeMessage(event: number): Uint8Array {
    const message = createEncoder();
    writeVarUint(message, messageKinds.userStatus);
    writeVarUint(message, event);
    writeVarUint(message, this.clientID);
    writeVarString(message, this.userDeviceID);
    writeVarUint(message, this.userType);
    writeVarUint(message, this.userType === UserType.qzUser ? this.userID : 0);
    return toUint8Array(message);
  }

  destroy(): void {
    // Each timer sets its successor, so without this the checks and heartbeats would go on after
    // the end.
    clearTimeout(this.checkTimer);
    clearTimeout(this.heartBeatTimer);
  }

  private remember(
    userDeviceID: string,
    clientID: number,
    userID: number | undefined,
    userType: number,
  ): void {
    // Replaces the whole record, which sets the status to online and the count to 0. A device
    // already in the Map keeps its place in the list.
    this.knownCollaborators.set(userDeviceID, {
      status: CollaboratorStatus.online,
      clientID,
      userDeviceID,
      ...(userID !== undefined && { userID }),
      userType,
      color: this.colorOf(userDeviceID),
      lostTimesInOnePeriod: 0,
    });
  }

  private emitChange(): void {
    // The array is new but the records are the live ones, so a listener that keeps them will see
    // later changes.
    this.hub.emit('change', [...this.knownCollaborators.values()]);
  }

  private sendMessage(message: Uint8Array): void {
    const frame = createEncoder();
    writeVarUint(frame, this.TYPE_ID);
    // The message goes in with its length in front, as onProtocolReadMessage expects after the
    // type ID.
    writeVarUint8Array(frame, message);
    this.write(toUint8Array(frame));
  }
}
