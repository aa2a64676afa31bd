import { deployment } from '../../../common/deployment';
import { errorText } from '../../../common/log/errorText';
import { getLogger } from '../../../common/log/loggers';
import { RequestBackOff } from '../RequestBackOff';
import { responseError, TemplateOfflineError } from '../serviceErrors';
import { type GalleryUser, TemplateGrpcClient } from './TemplateGrpcClient';

export const ClientType = { CLIENT_TYPE_DEFAULT: 0, IOS: 1, ANDROID: 2, MAC: 3, WINDOWS: 4 };

const DEFAULT_CACHE_TIMEOUT = 300;
const BAIDU_CHANNEL_PAGE_URL = `${deployment.staticSite}/baidulibrary/user/interface/getunionchannelpage`;
/** Names us to the document library. */
const partnerCode = 'note_000000000000000000000000_000000000';

/** All that the gallery asks of the network. */
export class TemplateServiceClient {
  private readonly log = getLogger('template.network');
  private readonly backOff = new RequestBackOff();
  private readonly service: TemplateGrpcClient;
  /** Seconds. */
  readonly maxAges = {
    listTemplates: DEFAULT_CACHE_TIMEOUT,
    listPublicTemplates: DEFAULT_CACHE_TIMEOUT,
    getTemplate: DEFAULT_CACHE_TIMEOUT,
  };

  constructor(
    private readonly user: GalleryUser,
    private readonly setLoading: (name: string, isLoading: boolean) => void = () => {},
  ) {
    this.service = new TemplateGrpcClient(user);
  }

  getAllSeries = (currentversion: number) => this.service.call('getAllSeriesV2', { currentversion });

  getIncrementalTemplates = (currentversion: number) =>
    this.service.call('getIncrementalTemplatesV3', { currentversion });

  getBanners = () => this.service.call('getBanners', { terminaltype: 1, platform: 1 });

  getRecommendTemplates = (clienttype: number) => this.service.call('getRecommendTemplates', { clienttype });

  getTemplateStatistics = (templateid: number[] = []) =>
    this.service.call('getTemplateStatistics', { templateid });

  updateTemplateStatistics = (templateid: number, usagecount = 1, previewcount = 1) =>
    this.service.call('updateTemplateStatistics', { templateid, usagecount, previewcount });

  incrementTemplateUsageCount = (ids: number[], clienttype: number) =>
    this.service.call('incrementTemplateUsageCount', {
      data: ids.map(templateid => ({ count: 1, templateid })),
      clienttype,
    });

  /** Opens what the service keeps for the notes of templates. */
  async getSig(): Promise<string | undefined> {
    try {
      return (await this.service.call('getSig')).sig;
    } catch (error) {
      this.log.error('getSig', errorText(error));
    }
  }

  /** A note's export text. */
  async fetchNoteContent(url: string): Promise<string> {
    const key = `GET${url}`;
    const delay = this.backOff.delay(key);
    if (delay > 0) {
      this.log.debug(`delaying request GET by ${delay}ms`);
      await new Promise(resolve => setTimeout(resolve, delay));
    }
    this.setLoading('noteContent', true);
    try {
      if (!navigator.onLine) throw new TemplateOfflineError();
      const response = await fetch(url, { headers: { auth: this.user.authToken ?? '' }, mode: 'cors' });
      const text = await response.text();
      if (!response.ok) throw responseError(response.status, text);
      this.backOff.succeeded(key);
      return text;
    } catch (error) {
      this.backOff.failed(key);
      this.log.error('fetch error: GET', errorText(error));
      throw error;
    } finally {
      this.setLoading('noteContent', false);
    }
  }

  /** Documents of the library. */
  async fetchBaiduChannelPage({ query = '', rn = 1, pn = 0 }): Promise<any> {
    const search = `fr=${partnerCode}&query=${encodeURIComponent(query)}&rn=${rn}&pn=${pn}`;
    const response = await fetch(`${BAIDU_CHANNEL_PAGE_URL}?${search}`);
    return JSON.parse((await response.text()) || '{}');
  }
}
