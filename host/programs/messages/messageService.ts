/*
 * Answers the engine's requests from a fixed list of campaigns. A request first reports events,
 * from which dismissals are remembered, and then gets the campaigns that remain. Texts and layout
 * travel apart: the answer carries the variables and a template's name, and the template is
 * fetched by that name with its placeholders still in it. Dismissals live as long as the instance,
 * so a new one sends everything again.
 */
import type {
  InAppMessage,
  MessageRequest,
  MessageResponse,
} from '../../../src/comm_engine/records/CommunicationEngineTypes';
import {
  CommEngineEventType,
  CommEnginePlacement,
} from '../../../src/comm_engine/records/CommunicationEngineTypes';

/**
 * The template must be a key of the templates below, and both languages need a text for each
 * placeholder in it.
 */
interface Campaign {
  key: string;
  placement: number;
  offline: boolean;
  template: string;
  /** The variables for English and Chinese readers. */
  en: Record<string, string>;
  zh: Record<string, string>;
}

const campaigns: Campaign[] = [
  {
    key: 'offline-notes',
    placement: CommEnginePlacement.BANNER,
    offline: true,
    template: 'banner',
    en: { text: 'Your notes are there without a network, too.', close: 'Got it' },
    zh: { text: '没有网络也能查看笔记。', close: '知道了' },
  },
  {
    key: 'templates',
    placement: CommEnginePlacement.CARD,
    offline: false,
    template: 'card',
    en: {
      title: 'Start from a template',
      text: 'Meetings, plans, recipes: pick one and write.',
      close: 'Close',
    },
    zh: { title: '从模板开始', text: '会议、计划、食谱：选一个就能动笔。', close: '关闭' },
  },
  {
    key: 'welcome',
    placement: CommEnginePlacement.FULLSCREEN,
    offline: false,
    template: 'fullscreen',
    en: { title: 'Welcome to Corvanta', text: 'One place for all you want to remember.', close: 'Start' },
    zh: { title: '欢迎使用 Corvanta', text: '想记住的一切，都在这里。', close: '开始' },
  },
];

/**
 * Months count from zero, so this is the start of 1 January 2100 in UTC, in milliseconds.
 */
const expires = Date.UTC(2100, 0);

/**
 * Base64 may hold "+", "/" and "=", which must be escaped in a query. The close payload has 22
 * characters, so its base64 ends in "==" and the address in "%3D%3D". btoa throws on characters
 * beyond Latin-1.
 */
const action = (payload: object) =>
  `corvanta://commEngine/?userAction=${encodeURIComponent(btoa(JSON.stringify(payload)))}`;

/**
 * The given style comes last in the body rule, so it wins over the defaults: the full-screen
 * padding of 40px replaces the one here.
 */
const page = (style: string, body: string) => `<!doctype html><html><head><meta charset="utf-8"><style>
body { margin: 0; min-height: 100vh; box-sizing: border-box; color: #fff; background: #3377dd; display: flex; gap: 12px;
  font: 14px/1.5 -apple-system, BlinkMacSystemFont, "Segoe UI", Roboto, "Helvetica Neue", Arial, "PingFang SC",
    "Microsoft YaHei", "Noto Sans CJK SC", sans-serif; padding: 12px 40px 12px 16px; ${style} }
h1 { margin: 0; font-size: 1.4em } p { margin: 0; flex: 1 }
a { color: #2266cc; background: #fff; padding: 6px 14px; border-radius: 6px; text-decoration: none }
</style></head><body>${body}</body></html>`;

/**
 * The double braces are plain text to a template literal and stay in the page for the variable of
 * that name.
 */
const close = `<a href="${action({ e: 'close', d: true })}">{{close}}</a>`;
const templates: Record<string, string> = {
  banner: page('align-items: center', `<p>{{text}}</p>${close}`),
  card: page('flex-direction: column; align-items: start', `<h1>{{title}}</h1><p>{{text}}</p>${close}`),
  fullscreen: page(
    'flex-direction: column; justify-content: center; align-items: center; text-align: center; padding: 40px',
    `<h1>{{title}}</h1><p style="flex: none">{{text}}</p>${close}`,
  ),
};

/** Stands where the message service stands: it sends each campaign until the user has dismissed it. */
export class MessageService {
  private readonly dismissed = new Set<string>();

  answer({ guid, events = [], knownMessages = [], locale }: MessageRequest): MessageResponse {
    // Runs before the campaigns are filtered, so a message dismissed in this request is already
    // absent from its answer.
    for (const { type, messageKey } of events)
      if (type === CommEngineEventType.DISMISS && messageKey) this.dismissed.add(messageKey);
    const known = new Set(knownMessages.map(({ key }) => key));
    // Known messages are listed without content, which spares sending it twice. With "welcome"
    // dismissed and "templates" known, the answer has "offline-notes" with content and "templates"
    // without. The rest pattern gathers en and zh into texts; a locale such as "zh-CN" takes zh,
    // and others or none take en.
    const messages = campaigns
      .filter(({ key }) => !this.dismissed.has(key))
      .map<InAppMessage>(({ key, placement, offline, template, ...texts }) => ({
        key,
        placement,
        offline,
        expires,
        content: known.has(key)
          ? undefined
          : {
              templateUri: template,
              contentVariablesJson: JSON.stringify(locale?.startsWith('zh') ? texts.zh : texts.en),
            },
      }));
    return { messages, messageRequestGuid: guid };
  }

  template(uri: string): string {
    // An unknown name gives an empty page instead of an error.
    return templates[uri] ?? '';
  }
}
