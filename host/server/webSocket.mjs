/*
 * Speaks the server's side of the WebSocket protocol on a raw socket. After the handshake,
 * arriving bytes gather in a buffer, from which whole frames are cut, unmasked and joined into
 * messages for `onMessage`. Pings and closes are answered here and never reach the caller.
 */
import { createHash } from 'node:crypto';

const acceptSuffix = '258EAFA5-E914-47DA-95CA-C5AB0DC85B11';
const binary = 2;
const close = 8;
const ping = 9;
const pong = 10;
const longestMessage = 64 * 1024 * 1024;

function frame(kind, payload) {
  const { length } = payload;
  // Lengths from 126 on need a longer header: 300 bytes take four, with 126 as the marker and then
  // 0x01 0x2C.
  const head = Buffer.alloc(length < 126 ? 2 : length < 65536 ? 4 : 10);
  head[0] = 0x80 | kind;
  if (head.length === 2) head[1] = length;
  else if (head.length === 4) {
    head[1] = 126;
    head.writeUInt16BE(length, 2);
  } else {
    head[1] = 127;
    head.writeBigUInt64BE(BigInt(length), 2);
  }
  return Buffer.concat([head, payload]);
}

/** The first whole frame of what has arrived, and how long it is. */
function readFrame(data) {
  // Returning nothing means that more bytes are needed; the caller keeps what it has and tries
  // again.
  if (data.length < 2) return;
  let length = data[1] & 127;
  let at = 2;
  if (length === 126) {
    if (data.length < 4) return;
    length = data.readUInt16BE(2);
    at = 4;
  } else if (length === 127) {
    if (data.length < 10) return;
    length = Number(data.readBigUInt64BE(2));
    at = 10;
  }
  // Tested before the payload is complete, so an overlong frame is refused on its header alone.
  if (!(data[1] & 128) || length > longestMessage) throw new Error('no frame of a browser');
  if (data.length < at + 4 + length) return;
  const mask = data.subarray(at, at + 4);
  // A copy, so that unmasking leaves the received bytes as they were.
  const payload = Buffer.from(data.subarray(at + 4, at + 4 + length));
  for (let i = 0; i < length; i++) payload[i] ^= mask[i & 3];
  return { isLast: (data[0] & 128) !== 0, kind: data[0] & 15, payload, size: at + 4 + length };
}

/** Answers a browser that asks for a web socket with one that carries binary messages. */
export function acceptWebSocket(request, socket, { onMessage, onClose }) {
  const accept = createHash('sha1')
    .update(request.headers['sec-websocket-key'] + acceptSuffix)
    .digest('base64');
  socket.write(
    `HTTP/1.1 101 Switching Protocols\r\nUpgrade: websocket\r\nConnection: Upgrade\r\nSec-WebSocket-Accept: ${accept}\r\n\r\n`,
  );
  socket.setNoDelay(true);
  let waiting = Buffer.alloc(0);
  let parts = [];
  socket.on('data', data => {
    waiting = Buffer.concat([waiting, data]);
    try {
      // One arrival may hold half a frame or several, so this runs until no whole frame is left.
      for (let next = readFrame(waiting); next; next = readFrame(waiting)) {
        waiting = waiting.subarray(next.size);
        if (next.kind === ping) socket.write(frame(pong, next.payload));
        else if (next.kind === close) socket.end(frame(close, next.payload));
        else if (next.kind <= binary) {
          // Kinds 0 to 2 are continuation, text and binary; text is handed on as bytes too.
          parts.push(next.payload);
          if (!next.isLast) continue;
          const message = new Uint8Array(Buffer.concat(parts));
          parts = [];
          onMessage(message);
        }
      }
    } catch {
      // An error thrown by `onMessage` also ends up here and drops the connection.
      socket.destroy();
    }
  });
  socket.on('error', () => socket.destroy());
  socket.on('close', onClose);
  return { send: message => socket.writable && socket.write(frame(binary, Buffer.from(message))) };
}
