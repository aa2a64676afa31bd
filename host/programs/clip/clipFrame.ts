import { builtInNames } from '../../../src/clipper/page/builtInNames';

/** A page to clip: where it comes from, and what of it the host has. */
export interface PageSource {
  html: string;
  /** Empty for a saved page. */
  address: string;
  /** A file that the page names, as far as it belongs to the page. */
  read(address: string): Promise<Blob | undefined>;
}

export interface PageClip {
  title: string;
  markup: string;
}

const scripts =
  'platform queryLibLuzenta makeQueryLibAvailableForLuzenta GlobalUtils PageInfo detect next html_serializer init';

let loaded: Promise<string[]> | undefined;

const clipperScripts = (): Promise<string[]> => {
  loaded ??= Promise.all(
    scripts.split(' ').map(async name => {
      const answer = await fetch(`/pages/clipper/${name}.js`);
      if (!answer.ok) throw new Error(`The clipper's script ${name} is missing`);
      return answer.text();
    }),
  );
  return loaded;
};

/** The host's object in the clipped page. It stands in the page as text, so it uses nothing from here. */
function hostObject(wholePage: boolean, builtIns: readonly string[]): void {
  const host = window.parent;
  // biome-ignore lint/suspicious/noExplicitAny: the clipper's scripts put their classes on a foreign page's window
  const page = window as any;
  const tell = (message: object) => host.postMessage(message, '*');
  // The page's own scripts come later, and may put something else in their place.
  page.corvantaBuiltIns = Object.fromEntries(builtIns.map(name => [name, page[name]]));
  page.PageClipInterface = {
    getImageSites: () => '[]',
    getResource: (href: string) => tell({ clip: 'fetch', href }),
    clipFailed: () => tell({ clip: 'failed' }),
    articleReady() {
      const serializer = new page.HtmlSerializer();
      serializer.clipArticle(
        serializer,
        (markup: string | null, error: unknown) =>
          tell(markup === null ? { clip: 'failed', reason: String(error) } : { clip: 'done', markup }),
        wholePage,
      );
    },
  };
  window.addEventListener('message', ({ source, data }) => {
    if (source === host && data.href) page.Browser.handleResourceResponse(data);
  });
}

/** The page as it stands in its frame: shut in with what belongs to it, and the clipper's scripts behind it. */
async function frameMarkup({ html, address, read }: PageSource, wholePage: boolean) {
  const page = new DOMParser().parseFromString(html, 'text/html');
  const { title } = page;
  for (const meta of page.querySelectorAll('meta[http-equiv]')) {
    if (/refresh|content-security-policy/i.test(meta.getAttribute('http-equiv') ?? '')) meta.remove();
  }
  if (!address) await bringFiles(page, read);
  const nonce = crypto.randomUUID();
  const own = address && new URL(address).origin;
  const policy = document.createElement('meta');
  policy.httpEquiv = 'Content-Security-Policy';
  // A saved page has done its work: only a live one runs its scripts.
  policy.content = own
    ? `default-src ${own} data: blob: 'unsafe-inline' 'unsafe-eval'; form-action 'none'`
    : `default-src data: blob:; style-src data: 'unsafe-inline'; script-src 'nonce-${nonce}'; form-action 'none'`;
  const script = (code: string) => {
    const element = page.createElement('script');
    element.setAttribute('nonce', nonce);
    element.textContent = code.replace(/<\/(?=script)/gi, '<\\/').replace(/<!--/g, '<\\!--');
    return element;
  };
  page.head.prepend(policy, script(`(${hostObject})(${wholePage}, ${JSON.stringify(builtInNames)})`));
  if (!page.querySelector('base[href]')) {
    const base = page.createElement('base');
    base.href = address || originalAddress(page, html);
    page.head.prepend(base);
  }
  page.body.append(...(await clipperScripts()).map(script));
  const doctype = page.compatMode === 'CSS1Compat' ? '<!doctype html>' : '';
  return { title, srcdoc: doctype + page.documentElement.outerHTML };
}

/** Where a saved page came from, as browsers and sites note it in the page. */
const originalAddress = (page: Document, html: string): string =>
  /saved from url=\(\d+\)(https?:\S+)/.exec(html)?.[1] ??
  page.querySelector('link[rel="canonical"]')?.getAttribute('href') ??
  'http://localhost/';

const dataAddress = (file: Blob): Promise<string> =>
  new Promise((resolve, reject) => {
    const reader = new FileReader();
    reader.onload = () => resolve(reader.result as string);
    reader.onerror = () => reject(reader.error);
    reader.readAsDataURL(file);
  });

/** A saved page's pictures and style sheets lie beside it: they move into it. */
async function bringFiles(page: Document, read: PageSource['read']): Promise<void> {
  const named = page.querySelectorAll('img[src], link[rel~="stylesheet"][href]');
  await Promise.all(
    Array.from(named, async element => {
      const isLink = element.matches('link');
      const file = await read(element.getAttribute(isLink ? 'href' : 'src') ?? '');
      if (!file) return;
      if (isLink) {
        const style = page.createElement('style');
        style.textContent = await file.text();
        element.replaceWith(style);
      } else {
        element.setAttribute('src', await dataAddress(file));
      }
    }),
  );
}

const longest = 60_000;

/** Loads the page into the frame, where it can't reach the notes, and clips it there. */
export async function clipInFrame(
  frame: HTMLIFrameElement,
  source: PageSource,
  wholePage: boolean,
): Promise<PageClip> {
  const { title, srcdoc } = await frameMarkup(source, wholePage);
  return new Promise((resolve, reject) => {
    const finish = (act: () => void) => {
      clearTimeout(timer);
      window.removeEventListener('message', hear);
      act();
    };
    const hear = async ({ source: sender, data }: MessageEvent) => {
      if (sender !== frame.contentWindow || !data?.clip) return;
      if (data.clip === 'done') finish(() => resolve({ title: title.trim(), markup: String(data.markup) }));
      else if (data.clip === 'failed')
        finish(() => reject(new Error(data.reason ?? 'The page has no article')));
      else if (data.clip === 'fetch') {
        const file = await source.read(String(data.href));
        frame.contentWindow?.postMessage({ href: data.href, responseText: (await file?.text()) ?? '' }, '*');
      }
    };
    const timer = setTimeout(() => finish(() => reject(new Error('The page took too long'))), longest);
    window.addEventListener('message', hear);
    frame.srcdoc = srcdoc;
  });
}
