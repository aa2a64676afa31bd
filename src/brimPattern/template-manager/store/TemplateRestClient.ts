import { errorText } from '../../../common/log/errorText';
import { getLogger } from '../../../common/log/loggers';
import { RequestBackOff } from '../../store/RequestBackOff';
import { responseError, TemplateOfflineError, TemplateServiceError } from '../../store/serviceErrors';
import { pathPrefix, serviceAddress } from './serviceAddress';
import type { TemplateItem, TemplateNote, TemplateUser } from './templateTypes';

interface RequestOptions {
  /** What the service is told beside who asks. */
  body?: Record<string, unknown>;
  /** How long the answer may be used again: the service says so in a header. */
  maxAgeField?: keyof TemplateRestClient['maxAges'];
  /** The guid that a plain "OK" stands for. */
  guid?: string;
  isText?: boolean;
  isImage?: boolean;
  /** The request is about a note of the team. */
  isBusinessNote?: boolean;
}

const DEFAULT_CACHE_TIMEOUT = 300;
const segment = encodeURIComponent;
const asList = (answer: any): any[] => (Array.isArray(answer) ? answer : [answer]);

/** A header holds only ASCII, a user's name may not. */
const headerJson = (value: object): string =>
  JSON.stringify(value).replace(
    /[\u007f-\uffff]/g,
    character => `\\u${character.charCodeAt(0).toString(16).padStart(4, '0')}`,
  );

/** Talks to the template service for one user and the note that is open. */
export class TemplateRestClient {
  private readonly log = getLogger('template.network');
  private readonly backOff = new RequestBackOff();
  private readonly version: string;
  private noteGUID: string | undefined;
  readonly endPoint: string;
  /** Seconds. */
  readonly maxAges = {
    listTemplates: DEFAULT_CACHE_TIMEOUT,
    listPublicTemplates: DEFAULT_CACHE_TIMEOUT,
    getTemplate: DEFAULT_CACHE_TIMEOUT,
  };
  /** The latest request failed on its way, rather than by a word of the service. */
  failureFromConnectivity = false;

  constructor(
    endPoint: string | undefined,
    private readonly user: TemplateUser,
    private readonly note: TemplateNote,
    embedded = false,
  ) {
    this.endPoint = endPoint || serviceAddress(user.serviceHost);
    this.noteGUID = note.guid;
    this.version = embedded ? '?version=2' : '';
  }

  updateNote(guid: string): void {
    this.noteGUID = guid;
  }

  async createTemplate(item: TemplateItem): Promise<TemplateItem> {
    const { guid = '', description, access, isBusinessNote } = item;
    const body = { guid, templateDescription: description, access };
    const answer = await this.request('POST', segment(guid), {
      guid,
      isBusinessNote,
      body: isBusinessNote ? body : { ...body, isBusinessNote },
    });
    return asList(answer)[0];
  }

  async updateTemplate({ guid, description }: TemplateItem): Promise<TemplateItem> {
    const body = { guid, templateDescription: description };
    return asList(await this.request('PUT', segment(guid), { guid, body }))[0];
  }

  removeTemplate(guid: string, undo: boolean): Promise<unknown> {
    return this.request('DELETE', segment(guid), { guid, body: { guid, undo } });
  }

  listTemplates(query?: string): Promise<TemplateItem[]> {
    if (query !== undefined) return this.request('GET', `-/${segment(query)}${this.version}`);
    return this.request('GET', `metadata/-${this.version}`, { maxAgeField: 'listTemplates' });
  }

  listPublicTemplates(locale = 'en'): Promise<TemplateItem[]> {
    const path = `public/metadata?locale=${segment(locale)}`;
    return this.request('GET', path, { maxAgeField: 'listPublicTemplates' });
  }

  async getTemplate(guid: string): Promise<TemplateItem> {
    const { templates } = await this.request('GET', `${segment(guid)}/-`, { maxAgeField: 'getTemplate' });
    return templates[0];
  }

  getTemplateContent(guid: string): Promise<string> {
    return this.content(`content/${segment(guid)}${this.version}`);
  }

  getPublicTemplateContent(guid: string): Promise<string> {
    return this.content(`public/content/${segment(guid)}`);
  }

  getThumbnail(guid: string, size: string): Promise<ArrayBuffer> {
    return this.request('GET', `thumbnail/${size}/${segment(guid)}${this.version}`, { isImage: true });
  }

  getPublicThumbnail(guid: string, size: string): Promise<ArrayBuffer> {
    return this.request('GET', `public/thumbnail/${size}/${segment(guid)}`, { isImage: true });
  }

  /** Counts one use of the template. */
  applyTemplate({ guid, bid, public: isPublic, orig_note_guid }: TemplateItem): Promise<unknown> {
    const kind = bid ? 'business-usage' : isPublic ? 'public-usage' : 'usage';
    const body = isPublic ? { guid, origNoteGUID: orig_note_guid } : { guid };
    return this.request('POST', `stat/${segment(guid)}/${kind}`, { guid, body });
  }

  private content(path: string): Promise<string> {
    // Somebody waits for it.
    this.backOff.succeeded(`GET${path}`);
    return this.request('GET', path, { isText: true });
  }

  private async request(method: string, path: string, options: RequestOptions = {}): Promise<any> {
    const key = method + path;
    const delay = this.backOff.delay(key);
    if (delay > 0) {
      this.log.debug(`delaying request ${method} ${path} by ${delay}ms`);
      await new Promise(resolve => setTimeout(resolve, delay));
    }
    try {
      if (!navigator.onLine) {
        this.failureFromConnectivity = true;
        throw new TemplateOfflineError();
      }
      const answer = await this.send(method, path, options);
      this.backOff.succeeded(key);
      return answer;
    } catch (error) {
      this.backOff.failed(key);
      this.log.error(`fetch error: ${method} ${path}`, errorText(error));
      throw error;
    }
  }

  private async send(method: string, path: string, options: RequestOptions): Promise<any> {
    const { body, maxAgeField, guid, isText, isImage, isBusinessNote } = options;
    const credentials = this.credentials(isBusinessNote);
    const headers: Record<string, string> = { 'Content-Type': 'application/json' };
    if (method === 'GET') headers['x-vq-template'] = headerJson(credentials);
    this.log.debug(`service request: ${method} ${path}`);
    const response = await fetch(this.endPoint + pathPrefix + path, {
      method,
      headers,
      body: method === 'GET' ? undefined : JSON.stringify({ ...credentials, ...body }),
      credentials: this.user.authToken ? undefined : 'include',
    });
    const answer = response.ok && isImage ? await response.arrayBuffer() : await response.text();
    this.failureFromConnectivity = false;
    if (!response.ok) {
      const error = responseError(response.status, answer as string);
      this.failureFromConnectivity = !(error instanceof TemplateServiceError);
      throw error;
    }
    if (maxAgeField) this.readMaxAge(maxAgeField, response.headers.get('x-vq-cache'));
    if (isText || typeof answer !== 'string') return answer;
    return answer === 'OK' ? [{ guid }] : JSON.parse(answer);
  }

  private credentials(isBusinessNote?: boolean): object {
    const { authToken, businessAuthToken, shardID, userName, businessID } = this.user;
    return {
      authToken: authToken || undefined,
      shardID,
      userName,
      noteGUID: this.noteGUID,
      shareKey: this.note.shareKey,
      businessId: businessID || undefined,
      businessAuth: businessID || isBusinessNote ? businessAuthToken : undefined,
    };
  }

  private readMaxAge(field: keyof TemplateRestClient['maxAges'], header: string | null): void {
    const directive = header?.split(',').find(part => part.trim().startsWith('max-age'));
    if (!directive) return;
    this.maxAges[field] = Number.parseInt(directive.split('=')[1], 10) || DEFAULT_CACHE_TIMEOUT;
    this.log.debug(`maxAge.${field} set to ${this.maxAges[field]}`);
  }
}
