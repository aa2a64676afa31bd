import { errorText } from '../../../common/log/errorText';
import { getLogger } from '../../../common/log/loggers';
import { isOwnService, mayFetch } from '../../../common/trust/addresses';
import { fetchInTime } from '../fetchInTime';
import { RequestBackOff } from '../RequestBackOff';
import type { SetupConfig } from '../SetupConfig';
import { responseError, TemplateOfflineError } from '../serviceErrors';

export type SetLoading = (name: string, isLoading: boolean) => void;

/** Plain requests to addresses that the catalogue names. */
export class GalleryNetworkClient {
  protected readonly log = getLogger('template.network');
  private readonly backOff = new RequestBackOff();
  private readonly running = new Map<string, number>();

  constructor(
    protected readonly config: SetupConfig,
    private readonly setLoading?: SetLoading,
  ) {}

  /** A template may name any host; only the user's own service learns who asks. A large file takes its time. */
  async get(url: string, request: typeof fetchInTime = fetch): Promise<Response> {
    if (!mayFetch(url) && !url.startsWith('data:')) throw new Error('not an address of the web');
    const { authToken = '', serviceHost } = this.config.user ?? {};
    const headers: HeadersInit = isOwnService(url, serviceHost) ? { auth: authToken } : {};
    const response = await request(url, { headers, mode: 'cors' });
    if (!response.ok) throw responseError(response.status, await response.text());
    return response;
  }

  /** The page knows under `name` that it is under way. An address that failed is asked after a pause. */
  protected async requestText(name: string, url: string): Promise<string> {
    const key = `GET${url}`;
    const delay = this.backOff.delay(key);
    this.count(name, 1);
    try {
      if (delay > 0) {
        this.log.debug(`delaying request GET by ${delay}ms`);
        await this.backOff.pause(delay);
      }
      if (!navigator.onLine) throw new TemplateOfflineError();
      const text = await (await this.get(url, fetchInTime)).text();
      this.backOff.succeeded(key);
      return text;
    } catch (error) {
      this.backOff.failed(key);
      this.log.error('fetch error: GET', errorText(error));
      throw error;
    } finally {
      this.count(name, -1);
    }
  }

  private count(name: string, step: number): void {
    const count = (this.running.get(name) ?? 0) + step;
    this.running.set(name, count);
    this.setLoading?.(name, count > 0);
  }
}
