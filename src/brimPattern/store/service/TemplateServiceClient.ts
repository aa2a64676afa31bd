/*
 * Gathers the gallery's requests, which take three ways. Catalogue, banners and statistics go
 * through the gRPC client, note texts through the inherited `requestText` with its back-off and
 * loading state, and library pages straight to `fetchInTime`. Errors reach the caller, except
 * those of `getSig`.
 */
import { deployment } from '../../../common/deployment';
import { errorText } from '../../../common/log/errorText';
import { parseJson } from '../../../common/text/parseJson';
import { fetchInTime } from '../fetchInTime';
import { defaultMaxAges } from '../SyncEngine';
import { responseError } from '../serviceErrors';
import { GalleryNetworkClient } from './GalleryNetworkClient';
import type { LibraryPage } from './serviceReplies';
import { TemplateGrpcClient } from './TemplateGrpcClient';

export const ClientType = { CLIENT_TYPE_DEFAULT: 0, IOS: 1, ANDROID: 2, MAC: 3, WINDOWS: 4 };

const libraryPath = '/baidulibrary/user/interface/getunionchannelpage';
const BAIDU_CHANNEL_PAGE_URL = deployment.staticSite + libraryPath;

/** All that the gallery asks of the network. */
export class TemplateServiceClient extends GalleryNetworkClient {
  /**
   * This runs after the base constructor has set `config`. The user is read once here, whereas
   * `get` reads it anew for each request.
   */
  private readonly advancedTemplateService = new TemplateGrpcClient(this.config.user ?? {});
  readonly maxAges = defaultMaxAges();

  /**
   * As an arrow in a field, it can be handed on as a callback without losing `this`.
   */
  getAllSeries = ({ currentVersion }: { currentVersion: number }) =>
    this.advancedTemplateService.call('getAllSeriesV2', { currentversion: currentVersion });

  getIncrementalTemplates = ({ currentVersion }: { currentVersion: number }) =>
    this.advancedTemplateService.call('getIncrementalTemplatesV3', { currentversion: currentVersion });

  GetBanners = ({ terminalType, platform }: { terminalType: number; platform: number }) =>
    this.advancedTemplateService.call('getBanners', { terminaltype: terminalType, platform });

  getRecommendTemplates = (clienttype: number) =>
    this.advancedTemplateService.call('getRecommendTemplates', { clienttype });

  getTemplateStatistics = (templateid: number[] = []) =>
    this.advancedTemplateService.call('getTemplateStatistics', { templateid });

  updateTemplateStatistics = (templateid: number, usagecount = 1, previewcount = 1) =>
    this.advancedTemplateService.call('updateTemplateStatistics', { templateid, usagecount, previewcount });

  /**
   * Each id becomes an entry of its own with a count of 1, so `[3, 3]` sends two entries for
   * template 3.
   */
  incrementTemplateUsageCount = (ids: number[], clienttype: number) =>
    this.advancedTemplateService.call('incrementTemplateUsageCount', {
      data: ids.map(templateid => ({ count: 1, templateid })),
      clienttype,
    });

  /** Opens what the service keeps for the notes of templates. */
  async getSig(): Promise<string | undefined> {
    try {
      // The `await` keeps a rejected call inside the `try`; a bare `return` of the promise would
      // pass the rejection on to the caller.
      return (await this.advancedTemplateService.call('getSig')).sig;
    } catch (error) {
      this.log.error('getSig', errorText(error));
    }
  }

  /** A note's export text. */
  fetchNoteContent(url: string): Promise<string> {
    // All notes share one loading name, so the page sees it as loading until the last of several
    // requests has ended.
    return this.requestText('noteContent', url);
  }

  /** `rn` documents of the library, page `pn`. */
  async fetchBaiduChannelPage({ query = '', rn = 1, pn = 0 }): Promise<LibraryPage> {
    const site = this.config.templates?.staticSite;
    // An empty `staticSite` counts as none and falls back to the deployment's.
    const endPoint = site ? site + libraryPath : BAIDU_CHANNEL_PAGE_URL;
    const search = `fr=${deployment.libraryPartnerCode}&query=${encodeURIComponent(query)}&rn=${rn}&pn=${pn}`;
    const response = await fetchInTime(`${endPoint}?${search}`);
    // The body is read before the status is checked, because a refusal's reason stands in it.
    const text = await response.text();
    if (!response.ok) throw responseError(response.status, text);
    // An empty body is parsed as `{}`, a page without `data`.
    return parseJson(text || '{}');
  }
}
