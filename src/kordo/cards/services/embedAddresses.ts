import { parseInert } from '../../../common/dom/inertDocument';

const videoSites = ['bilibili.com', 'qq.com', 'sohu.com', 'youku.com', 'youtube.com', 'vimeo.com'];

/** The pages that people copy addresses from, and the players that can stand in a note. */
const players: readonly [page: RegExp, player: string][] = [
  [/^(?:www|m)\.bilibili\.com\/video\/(BV\w+)/, 'https://player.bilibili.com/player.html?bvid='],
  [/^(?:www|m)\.bilibili\.com\/video\/av(\d+)/, 'https://player.bilibili.com/player.html?aid='],
  [/^v\.qq\.com\/x\/(?:page|cover\/\w+)\/(\w+)\.html/, 'https://v.qq.com/txp/iframe/player.html?vid='],
  [/^(?:(?:www|m)\.)?youtube\.com\/(?:watch\?(?:.*&)?v=|shorts\/)([\w-]+)/, 'https://www.youtube.com/embed/'],
  [/^(?:www\.)?vimeo\.com\/(\d+)/, 'https://player.vimeo.com/video/'],
  [/^v\.youku\.com\/v_show\/id_([\w=]+)/, 'https://player.youku.com/embed/'],
];

function parse(address: string | null | undefined): URL | undefined {
  const text = address?.trim() ?? '';
  // Browsers leave the scheme out of what they show.
  const whole = /^[\w-]+(?:\.[\w-]+)+\//.test(text) ? `https://${text}` : text;
  try {
    const url = new URL(whole, 'https://x.invalid');
    return /^https?:$/.test(url.protocol) ? url : undefined;
  } catch {
    return undefined;
  }
}

const isOn = ({ hostname }: URL, site: string) => `.${hostname}`.endsWith(`.${site}`);

/** The player of a video on one of the video sites, given by its page, its player or the embedding code. */
export function playerAddress(source: string): string | undefined {
  const isCode = source.trim().startsWith('<');
  const url = parse(isCode ? parseInert(source).querySelector('iframe')?.getAttribute('src') : source);
  if (!url || !videoSites.some(site => isOn(url, site))) return undefined;
  // A course is one video of many parts.
  const part = Number.parseInt(url.searchParams.get('p') ?? '', 10);
  for (const [page, player] of players) {
    const id = page.exec(url.hostname + url.pathname + url.search)?.[1];
    if (id) return player + id + (part > 1 && player.includes('?') ? `&p=${part}` : '');
  }
  return url.href;
}

/** What a map card shows for the address of a place or a route. */
export function mapCardOf(address: string) {
  const url = parse(address);
  if (!url || !isOn(url, 'map.baidu.com')) return undefined;
  const [kind, ...names] = url.pathname
    .split('/')
    .filter(Boolean)
    .map(part => {
      try {
        return decodeURIComponent(part);
      } catch {
        return part;
      }
    });
  const baiduLink = url.href;
  if (kind !== 'dir')
    return { mapType: 'poi', poiName: (kind === 'poi' && names[0]) || url.hostname, baiduLink };
  return { mapType: 'dir', fromName: names[0], toName: names[1], baiduLink };
}
