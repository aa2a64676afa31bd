/*
 * Turns a method name and a JSON request into a gRPC-web call, and the reply into a plain object.
 * The constructor fixes the address and the token for the life of the client. The message
 * descriptions drive both conversions, so requests and replies need no generated classes.
 */
import { type DescMethodUnary, fromJson, type JsonObject } from '@bufbuild/protobuf';
import type { Transport } from '@connectrpc/connect';
import { createGrpcWebTransport } from '@connectrpc/connect-web';
import { serviceOrigin } from '../../../common/trust/addresses';
import { fetchInTime } from '../fetchInTime';
import type { TemplateUser } from '../SetupConfig';
import { AdvancedTemplateService, toObject } from './serviceMessages';
import type { ServiceReplies } from './serviceReplies';

/** Calls the template service. */
export class TemplateGrpcClient {
  private readonly transport?: Transport;
  private readonly headers: HeadersInit;

  constructor({ serviceHost, authToken = '', businessID }: TemplateUser) {
    const service = businessID ? 'advanced-template-sb' : 'advanced-template';
    this.headers = { auth: authToken };
    const origin = serviceOrigin(serviceHost);
    // Without an origin the client can still be built, but each call rejects.
    if (!origin) return;
    this.transport = createGrpcWebTransport({
      baseUrl: `${origin}/third/${service}/grpcweb`,
      fetch: (address, init) => fetchInTime(address, { ...init, credentials: 'include' }),
    });
  }

  async call<Method extends keyof ServiceReplies>(
    method: Method,
    request: JsonObject = {},
  ): Promise<ServiceReplies[Method]> {
    if (!this.transport) throw new TypeError('no service is known');
    const description = AdvancedTemplateService.method[method] as DescMethodUnary;
    // A field that the message doesn't know throws here, before anything is sent.
    const input = fromJson(description.input, request);
    // The two gaps are the abort signal and the timeout; `fetchInTime` stands behind the transport
    // instead.
    const { message } = await this.transport.unary(description, undefined, undefined, this.headers, input);
    return toObject(description.output, message) as ServiceReplies[Method];
  }
}
