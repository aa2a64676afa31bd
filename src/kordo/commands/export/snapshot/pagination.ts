/** Where a page ends: each height counts twice. */
const mostHeight = 500;

/** Gives way to the page's other work when it has been at it for a while. */
export async function breathe(since: { time: number }): Promise<void> {
  if (performance.now() - since.time < 30) return;
  await new Promise(resolve => setTimeout(resolve));
  since.time = performance.now();
}

const heightOf = ({ offsetHeight, clientHeight }: HTMLElement) => offsetHeight || clientHeight;

/** Cuts the header and the note into pages of whole blocks. */
export async function pagination(header: Element | null, note: Element): Promise<HTMLElement[][]> {
  const pages: HTMLElement[][] = [];
  let page: HTMLElement[] = [];
  let total = 0;
  const since = { time: performance.now() };
  for (const element of [...(header?.children ?? []), ...note.children] as HTMLElement[]) {
    const height = heightOf(element);
    total += height;
    if (total + height > mostHeight && page.length) {
      pages.push(page);
      page = [];
      total = 0;
    } else total += height;
    page.push(element);
    await breathe(since);
  }
  if (page.length) pages.push(page);
  return pages;
}
