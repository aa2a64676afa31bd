/**
 * Takes web addresses apart and builds two kinds of its own. Splitting is done by two patterns
 * tried in turn, and the reader of query parameters works on the query that the split returns. The
 * sign-in address of a note and the pattern for the search service's hosts stand by themselves.
 * Nothing here keeps state between calls.
 */
export interface UrlComponents {
  protocol: string;
  domain: string;
  domainNoWww: string;
  port: string;
  path: string;
  queryString: string;
}

const withPath = /^(.*?):\/\/(www\.)?(.*?)(:\d+)?(\/[^?\n]*)(\?.*)?$/;
/**
 * For a host with no slash after it. The empty group holds the path's place, so both patterns fill
 * the same positions.
 */
const hostOnly = /^(.*?):\/\/(www\.)?([^/?#:]*)(:\d+)?()([?#].*)?$/;

/** Splits an address; what has no such shape gives empty parts. */
export function componentizeUrl(address: string): UrlComponents {
  const [, protocol = '', www = '', host = '', port = '', path = '', queryString = ''] =
    withPath.exec(address) ?? hostOnly.exec(address) ?? [];
  return { protocol, domain: www + host, domainNoWww: host, port, path, queryString };
}

/** The query's parameters by their lower-cased names, percent codes as they are. */
export function getQueryParams(address: string): Record<string, string | undefined> {
  // Without a prototype, a name such as "constructor" is found only if the query has it.
  const params: Record<string, string | undefined> = Object.create(null);
  const query = componentizeUrl(address).queryString;
  // After a bare host this part may start with "#", and then there is no query to read.
  if (!query.startsWith('?')) return params;
  for (const piece of query.slice(1).split('#', 1)[0].split('&')) {
    const [name, value] = piece.split('=');
    // A later duplicate wins. "c" alone gives undefined, "d=" an empty text.
    params[name.toLowerCase()] = value?.replaceAll('+', ' ');
  }
  return params;
}

export function getNoteURI(
  base: string,
  message: { shardId: string; noteGuid: string },
  userId: string | number,
  token: string,
): string {
  const note = `/shard/${message.shardId}/nl/${userId}/${message.noteGuid}/`;
  return `${base}/SetAuthToken.action?auth=${encodeURIComponent(token)}&targetUrl=${encodeURIComponent(note)}`;
}

/** The endings of the search service's hosts, by what follows its name. */
const countries =
  'com ad ae com.af com.ag com.ai al am co.ao com.ar as at com.au az ba com.bd be bf bg com.bh bi bj com.bn ' +
  'com.bo com.br bs bt co.bw by com.bz ca cd cf cg ch ci co.ck cl cm cn com.co co.cr com.cu cv com.cy cz de dj ' +
  'dk dm com.do dz com.ec ee com.eg es com.et fi com.fj fm fr ga ge gg com.gh com.gi gl gm gr com.gt gy com.hk ' +
  'hn hr ht hu co.id ie co.il im co.in iq is it je com.jm jo co.jp co.ke com.kh ki kg co.kr com.kw kz la com.lb ' +
  'li lk co.ls lt lu lv com.ly co.ma md me mg mk ml com.mm mn ms com.mt mu mv mw com.mx com.my co.mz com.na ' +
  'com.ng com.ni ne nl no com.np nr nu co.nz com.om com.pa com.pe com.pg com.ph com.pk pl pn com.pr ps pt ' +
  'com.py com.qa ro ru rw com.sa com.sb sc se com.sg sh si sk com.sl sn so sm sr st com.sv td tg co.th com.tj tl ' +
  'tm tn to com.tr tt com.tw co.tz com.ua co.ug co.uk com.uy co.uz com.vc co.ve vg co.vi com.vn vu ws rs co.za ' +
  'co.zm co.zw cat';

export function buildGoogleRegEx(): RegExp {
  // The slash after the group makes an ending match as a whole: "com" doesn't accept "comx", and
  // "com.au" is still reached after "com" has failed.
  const endings = countries.replaceAll('.', '\\.').split(' ').join('|');
  return new RegExp(`^https?://www\\.google\\.(?:${endings})/`, 'i');
}
