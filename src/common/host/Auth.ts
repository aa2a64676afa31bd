/*
 * Gets a token for each named service from the host through the router, and keeps a record per
 * service, made when it is first asked for. A kept token answers at once; otherwise callers share
 * one request, whose reply fills the record.
 */
import type { Router } from './Router';

interface AuthProvider {
  name: string;
  /** The request in flight, shared by all who ask meanwhile. */
  request: Promise<string> | null;
  token: string | null;
  /** The code before the latest reply's. */
  lastErrorCode: number | null;
  errorCode: number | null;
  lastRefreshed: unknown;
}

class AuthError extends Error {
  constructor(
    readonly provider: string,
    readonly errorCode: number,
  ) {
    super('Auth Error');
  }
}

/** Asks the host for the access tokens of outside services, and keeps them for the page's life. */
export class Auth {
  readonly providers = new Map<string, AuthProvider>();

  constructor(private readonly router: Router) {}

  addProvider(name: string): AuthProvider {
    const provider: AuthProvider = {
      name,
      request: null,
      token: null,
      lastErrorCode: null,
      errorCode: null,
      lastRefreshed: null,
    };
    this.providers.set(name, provider);
    return provider;
  }

  getLastErrorCode(service: string): number | null | undefined {
    return this.providers.get(service)?.lastErrorCode;
  }

  getTokenAsync(service: string, refresh = false, askUserForPermission = false): Promise<string> {
    const provider = this.providers.get(service) ?? this.addProvider(service);
    // Without its token the record can't answer below, so the host is asked.
    if (refresh) provider.token = null;
    if (provider.token) return Promise.resolve(provider.token);
    // Whoever joins a request in flight gets its promise; the flags of the call that began it
    // hold.
    provider.request ??= this.request(provider, Boolean(refresh), Boolean(askUserForPermission));
    return provider.request;
  }

  private async request(
    provider: AuthProvider,
    refresh: boolean,
    askUserForPermission: boolean,
  ): Promise<string> {
    try {
      const payload = { serviceName: provider.name, refresh, askUserForPermission };
      const reply = await this.router.toHostAsync('requestAuth', payload);
      provider.token = reply.token;
      provider.lastRefreshed = reply.lastRefreshed;
      // Must come before the next line, which overwrites the code that is moved here.
      provider.lastErrorCode = provider.errorCode;
      provider.errorCode = reply.errorCode ?? null;
      if (reply.errorCode) throw new AuthError(provider.name, reply.errorCode);
      return reply.token;
    } catch (error) {
      // A failure that carries no code, unlike an AuthError, leaves null here.
      provider.errorCode = (error as AuthError).errorCode ?? null;
      throw error;
    } finally {
      // A settled promise left here would be handed to later callers, a failed one too.
      provider.request = null;
    }
  }
}
