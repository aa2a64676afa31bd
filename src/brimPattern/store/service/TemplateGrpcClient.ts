import { fromJson, type JsonObject } from '@bufbuild/protobuf';
import type { Transport } from '@connectrpc/connect';
import { createGrpcWebTransport } from '@connectrpc/connect-web';
import { serviceOrigin } from '../../../common/trust/addresses';
import { AdvancedTemplateService, toObject } from './serviceMessages';

export interface GalleryUser {
  serviceHost?: string;
  authToken?: string;
  userID?: number | string;
  businessID?: number;
  accountType?: string;
}

/** Calls the template service. */
export class TemplateGrpcClient {
  private readonly transport?: Transport;
  private readonly headers: HeadersInit;

  constructor({ serviceHost, authToken = '', businessID }: GalleryUser) {
    const service = businessID ? 'advanced-template-sb' : 'advanced-template';
    this.headers = { auth: authToken };
    const origin = serviceOrigin(serviceHost);
    if (!origin) return;
    this.transport = createGrpcWebTransport({
      baseUrl: `${origin}/third/${service}/grpcweb`,
      fetch: (address, init) => fetch(address, { ...init, credentials: 'include' }),
    });
  }

  async call(method: string, request: JsonObject = {}): Promise<Record<string, any>> {
    if (!this.transport) throw new TypeError('no service is known');
    const description = AdvancedTemplateService.method[method];
    const input = fromJson(description.input, request);
    const { message } = await this.transport.unary(
      description as any,
      undefined,
      undefined,
      this.headers,
      input as any,
    );
    return toObject(description.output, message);
  }
}
