import type { NoteSection } from '../../../common/host/mediator/SetupConfig';
import { errorText } from '../../../common/log/errorText';
import { getLogger } from '../../../common/log/loggers';
import { fetchInTime } from '../../store/fetchInTime';
import { RequestBackOff } from '../../store/RequestBackOff';
import type { TemplateUser } from '../../store/SetupConfig';
import { DEFAULT_CACHE_TIMEOUT, defaultMaxAges, type MaxAges } from '../../store/SyncEngine';
import {
  refusalIn,
  responseError,
  TemplateOfflineError,
  TemplateServiceError,
} from '../../store/serviceErrors';
import { pathPrefix, serviceAddress } from './serviceAddress';
import type { TemplateItem } from './templateTypes';

interface RequestOptions {
  /** What the service is told beside who asks. */
  body?: Record<string, unknown>;
  /** How long the answer may be used again: the service says so in a header. */
  maxAgeField?: keyof MaxAges;
  /** The guid that a plain "OK" stands for. */
  guid?: string;
  isText?: boolean;
  isImage?: boolean;
  /** Anything else, from a proxy say, is a failure. */
  isList?: boolean;
  /** Answered with the template, or with a plain "OK". */
  isChange?: boolean;
  /** The request is about a note of the team. */
  isBusinessNote?: boolean;
  /** The note that it is about, if not the open one. */
  note?: { guid?: string };
}

/** Who asks, and about which note: it goes with every request. */
interface TemplateAuth extends Pick<TemplateUser, 'authToken' | 'shardID' | 'userName'> {
  noteGUID?: string;
  shareKey?: string;
  businessId?: number;
  businessAuth?: string;
}

const segment = encodeURIComponent;
/** The template as the service answers with it. An answer that says nothing acknowledges what was asked. */
function first(answer: unknown, guid: string): TemplateItem {
  const item = (Array.isArray(answer) ? answer[0] : answer) ?? {};
  if (item.guid) return item;
  // A proxy, or a page that wants a login, may answer in its own words.
  if (Object.keys(item).length > 0) throw new Error('no word about the template');
  return { guid };
}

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
  /** Of the notes that were open: a request may go out when its note no longer is. */
  private readonly shareKeys = new Map<string | undefined, string | undefined>();
  readonly endPoint: string;
  readonly maxAges = defaultMaxAges();
  /** The latest request failed on its way, rather than by a word of the service. */
  failureFromConnectivity = false;

  constructor(
    endPoint: string | undefined,
    private user: TemplateUser,
    note: NoteSection,
    embedded = false,
  ) {
    this.endPoint = endPoint || serviceAddress(user.serviceHost);
    this.version = embedded ? '?version=2' : '';
    this.serve(user, note);
  }

  /** The same user, perhaps with a fresh token, has opened this note. */
  serve(user: TemplateUser, { guid, shareKey }: NoteSection): void {
    this.user = user;
    this.noteGUID = guid;
    this.shareKeys.set(guid, shareKey);
  }

  updateNote(guid: string): void {
    this.shareKeys.set(guid, this.shareKeys.get(this.noteGUID));
    this.noteGUID = guid;
  }

  createTemplate(item: TemplateItem): Promise<TemplateItem> {
    const { guid = '', description, access, isBusinessNote } = item;
    const body = { guid, templateDescription: description, access };
    return this.request('POST', segment(guid), {
      guid,
      isChange: true,
      note: { guid: item.orig_note_guid },
      isBusinessNote,
      body: isBusinessNote ? body : { ...body, isBusinessNote },
    });
  }

  updateTemplate({ guid, description }: TemplateItem): Promise<TemplateItem> {
    const body = { guid, templateDescription: description };
    return this.request('PUT', segment(guid), { guid, isChange: true, body });
  }

  removeTemplate(guid: string, undo: boolean): Promise<unknown> {
    return this.request('DELETE', segment(guid), { guid, isChange: true, body: { guid, undo } });
  }

  listTemplates(query?: string): Promise<TemplateItem[]> {
    if (query !== undefined) return this.request('GET', `-/${segment(query)}${this.version}`);
    return this.request('GET', `metadata/-${this.version}`, { maxAgeField: 'listTemplates', isList: true });
  }

  listPublicTemplates(locale = 'en'): Promise<TemplateItem[]> {
    const path = `public/metadata?locale=${segment(locale)}`;
    return this.request('GET', path, { maxAgeField: 'listPublicTemplates', isList: true });
  }

  async getTemplate(guid: string): Promise<TemplateItem> {
    const answer = await this.request<{ templates?: TemplateItem[] } | null>('GET', `${segment(guid)}/-`, {
      maxAgeField: 'getTemplate',
    });
    const template = answer?.templates?.[0];
    if (!template) throw new TemplateServiceError(0, undefined, 'the service knows no such template');
    return template;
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

  private async request<Answer>(method: string, path: string, options: RequestOptions = {}): Promise<Answer> {
    const key = method + path;
    const delay = this.backOff.delay(key);
    if (delay > 0) {
      this.log.debug(`delaying request ${method} ${path} by ${delay}ms`);
      await this.backOff.pause(delay);
    }
    try {
      if (!navigator.onLine) {
        this.failureFromConnectivity = true;
        throw new TemplateOfflineError();
      }
      const answer = await this.send(method, path, options);
      this.backOff.succeeded(key);
      return answer as Answer;
    } catch (error) {
      this.backOff.failed(key);
      this.log.error(`fetch error: ${method} ${path}`, errorText(error));
      throw error;
    }
  }

  private async send(method: string, path: string, options: RequestOptions): Promise<unknown> {
    const { body, maxAgeField, guid = '', isText, isImage, isList, isChange } = options;
    const credentials = this.credentials(options);
    const headers: Record<string, string> = { 'Content-Type': 'application/json' };
    if (method === 'GET') headers['x-vq-template'] = headerJson(credentials);
    this.log.debug(`service request: ${method} ${path}`);
    const response = await fetchInTime(this.endPoint + pathPrefix + path, {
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
    const parsed = answer === 'OK' ? [{ guid }] : JSON.parse(answer);
    const refusal = refusalIn(parsed);
    if (refusal) throw refusal;
    if (isList) {
      if (!Array.isArray(parsed)) throw new Error('no list of templates');
      // One that has no id can't be kept, and must not keep the others away.
      return parsed.filter(template => template?.guid);
    }
    return isChange ? first(parsed, guid) : parsed;
  }

  private credentials({ isBusinessNote, note = { guid: this.noteGUID } }: RequestOptions): TemplateAuth {
    const { authToken, businessAuthToken, shardID, userName, businessID } = this.user;
    return {
      authToken: authToken || undefined,
      shardID,
      userName,
      noteGUID: note.guid,
      shareKey: this.shareKeys.get(note.guid),
      businessId: businessID || undefined,
      businessAuth: businessID || isBusinessNote ? businessAuthToken : undefined,
    };
  }

  private readMaxAge(field: keyof MaxAges, header: string | null): void {
    const directive = header?.split(',').find(part => part.trim().startsWith('max-age'));
    if (!directive) return;
    this.maxAges[field] = Number.parseInt(directive.split('=')[1], 10) || DEFAULT_CACHE_TIMEOUT;
    this.log.debug(`maxAge.${field} set to ${this.maxAges[field]}`);
  }
}
