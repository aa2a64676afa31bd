import * as decoding from 'lib0/decoding';
import * as encoding from 'lib0/encoding';

const userStatus = 0;
const offline = 3;
const gone = 'null';

function written(write) {
  const message = encoding.createEncoder();
  write(message);
  return encoding.toUint8Array(message);
}

const statesMessage = states =>
  written(message => {
    encoding.writeVarUint(message, states.length);
    for (const [id, { clock, state }] of states) {
      encoding.writeVarUint(message, id);
      encoding.writeVarUint(message, clock);
      encoding.writeVarString(message, state);
    }
  });

/** Who is in a room and where, as far as they have said: for those who come later, and for when they leave. */
export class Presence {
  /** The last awareness state of each client, as its JSON text. */
  states = new Map();
  /** What each member has announced of itself. */
  devices = new Map();

  hearStates(bytes) {
    const reader = decoding.createDecoder(bytes);
    for (let left = decoding.readVarUint(reader); left > 0; left--) {
      const id = decoding.readVarUint(reader);
      const clock = decoding.readVarUint(reader);
      const state = decoding.readVarString(reader);
      if (clock > (this.states.get(id)?.clock ?? -1)) this.states.set(id, { clock, state });
    }
  }

  hearDevice(bytes, member) {
    const reader = decoding.createDecoder(bytes);
    if (decoding.readVarUint(reader) !== userStatus) return;
    decoding.readVarUint(reader);
    const identity = bytes.slice(reader.pos);
    decoding.readVarUint(reader);
    this.devices.set(member, { id: decoding.readVarString(reader), identity });
  }

  /** One who comes back hears that it was taken for gone, and answers with a newer state. */
  statesFor(clientID) {
    const states = [...this.states].filter(([id, { state }]) => (state === gone) === (id === clientID));
    return states.length ? statesMessage(states) : undefined;
  }

  /** The message that takes a client's caret away. */
  dropState(clientID) {
    const known = this.states.get(clientID);
    if (!known) return;
    known.state = gone;
    return statesMessage([[clientID, known]]);
  }

  /** The message that a member is offline, unless its device is here on another socket. */
  dropDevice(member) {
    const device = this.devices.get(member);
    this.devices.delete(member);
    if (!device || [...this.devices.values()].some(({ id }) => id === device.id)) return;
    return written(message => {
      encoding.writeVarUint(message, userStatus);
      encoding.writeVarUint(message, offline);
      encoding.writeUint8Array(message, device.identity);
    });
  }
}
