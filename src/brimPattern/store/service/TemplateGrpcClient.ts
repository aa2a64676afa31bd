import { fromJson, type JsonObject } from '@bufbuild/protobuf';
import { createGrpcWebTransport } from '@connectrpc/connect-web';
import { AdvancedTemplateService, toObject } from './serviceMessages';

export interface GalleryUser {
  serviceHost?: string;
  authToken?: string;
  userID?: number | string;
  businessID?: number;
  accountType?: string;
}

/** A host for trying things out may serve the templates itself, without a certificate. */
function serviceOrigin(serviceHost = ''): string {
  const isLocal = /^(?:localhost|127\.0\.0\.1)(?::\d+)?$/.test(serviceHost);
  return `${isLocal ? 'http' : 'https'}://${serviceHost}`;
}

/** Calls the template service. */
export class TemplateGrpcClient {
  private readonly transport;
  private readonly headers: HeadersInit;

  constructor({ serviceHost, authToken = '', businessID }: GalleryUser) {
    const service = businessID ? 'advanced-template-sb' : 'advanced-template';
    this.headers = { auth: authToken };
    this.transport = createGrpcWebTransport({
      baseUrl: `${serviceOrigin(serviceHost)}/third/${service}/grpcweb`,
      fetch: (address, init) => fetch(address, { ...init, credentials: 'include' }),
    });
  }

  async call(method: string, request: JsonObject = {}): Promise<Record<string, any>> {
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
