/*
 * Makes a WAV file in memory for each request and answers with the whole of it or with the range
 * that the request's headers name.
 */
import { requestedPart } from './requestedPart.mjs';

const rate = 8000;
const seconds = 24;

/** A recording to listen to: a quiet tone that changes every few seconds, as WAV. */
function sampleRecording() {
  const samples = rate * seconds;
  // In unsigned 8-bit sound 128 is silence; the header then overwrites the first 44 bytes.
  const file = Buffer.alloc(44 + samples, 128);
  file.write('RIFF', 0);
  file.writeUInt32LE(36 + samples, 4);
  file.write('WAVEfmt ', 8);
  file.writeUInt32LE(16, 16);
  file.writeUInt16LE(1, 20);
  file.writeUInt16LE(1, 22);
  file.writeUInt32LE(rate, 24);
  file.writeUInt32LE(rate, 28);
  file.writeUInt16LE(1, 32);
  file.writeUInt16LE(8, 34);
  file.write('data', 36);
  file.writeUInt32LE(samples, 40);
  for (let i = 0; i < samples; i++) {
    // The pitch changes every 4 seconds: sample 40000, at 5 seconds, gets 330 Hz.
    const pitch = [262, 330, 392][Math.floor(i / rate / 4) % 3];
    file[44 + i] = 128 + Math.round(12 * Math.sin((2 * Math.PI * pitch * i) / rate));
  }
  return file;
}

export function sendRecording(request, response) {
  const file = sampleRecording();
  const { status, start, end, headers } = requestedPart(request, file.length);
  response.writeHead(status, { 'Content-Type': 'audio/wav', ...headers });
  // `end` is the last byte to send, but `subarray` stops before its second argument.
  response.end(file.subarray(start, end + 1));
}
