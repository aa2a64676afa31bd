/*
 * Stands in for the template service and the web in tests. `serveCatalogue` replaces the global
 * `fetch`, encodes the given catalogue with the real message descriptions and frames it as
 * gRPC-web, so the client's own decoding runs. The caller has to undo the stub.
 */
import { fromJson, type JsonObject, toBinary } from '@bufbuild/protobuf';
import { vi } from 'vitest';
import { messageOf } from '../service/serviceMessages';

type MessageName = Parameters<typeof messageOf>[0];

export const bytesOf = (name: MessageName, json: object) =>
  toBinary(messageOf(name), fromJson(messageOf(name), json as JsonObject));

/** An answer with one message, as gRPC-web frames it. */
export function framed(message: Uint8Array): Response {
  // A frame is a flag byte, the length as four big-endian bytes, then the data: 300 bytes give the
  // head 0, 0, 0, 1, 44.
  const frame = (flag: number, data: Uint8Array) => {
    const head = new Uint8Array(5);
    head[0] = flag;
    new DataView(head.buffer).setUint32(1, data.length);
    return [...head, ...data];
  };
  const trailer = new TextEncoder().encode('grpc-status: 0\r\n');
  // Flag 128 marks the trailers; status 0 in them tells the client that the call succeeded.
  return new Response(new Uint8Array([...frame(0, message), ...frame(128, trailer)]), {
    headers: { 'Content-Type': 'application/grpc-web+proto' },
  });
}

interface Catalogue {
  series: object[];
  templates: object[];
  statistics?: object[];
  /** What else lies on the web: address to answer. */
  files?: Record<string, () => Response>;
}

/** A catalogue that lives in the test; gives the calls and the files that were asked for. */
export function serveCatalogue(catalogue: Catalogue): string[] {
  const asked: string[] = [];
  const answers: Record<string, () => Uint8Array> = {
    // Encoded at each call, so a test may change the catalogue between two requests.
    GetAllSeriesV2: () =>
      bytesOf('GetAllSeriesV2Reply', {
        result: { seriesinfo: JSON.stringify(catalogue.series), productionversion: 7 },
      }),
    GetIncrementalTemplatesV3: () =>
      bytesOf('GetIncrementalTemplatesV2Reply', {
        result: { templates: JSON.stringify(catalogue.templates), productionversion: 7 },
      }),
    GetSig: () => bytesOf('GetSigReply', { sig: 'S' }),
    GetBanners: () => bytesOf('GetBannersReply', { banners: [{ bannerimage: 'b', value: '1' }] }),
    GetTemplateStatistics: () =>
      bytesOf('GetTemplateStatisticsResponse', { statistics: catalogue.statistics ?? [] }),
  };
  vi.stubGlobal('fetch', async (address: string) => {
    // A gRPC address ends in the method's name, which picks the answer. Files are looked up by
    // their whole address and come first.
    const name = address.split('/').at(-1)!;
    const file = catalogue.files?.[address];
    asked.push(file ? address : name);
    // Made anew each time, since the body of a response can be read only once.
    if (file) return file();
    return answers[name] ? framed(answers[name]()) : new Response('', { status: 404 });
  });
  // The array goes on growing as requests come in.
  return asked;
}
