/** The service's help site is a setting of the page: the content of its `help-site` element. */
function helpArticle(path: string): string {
  const site = document.querySelector<HTMLMetaElement>('meta[name="help-site"]')?.content ?? '';
  return site.replace(/\/$/, '') + path;
}

export const desktopHelpArticle = helpArticle('/hc/articles/knowledge/');
export const mobileHelpArticle = helpArticle('/hc/articles/knowledge2/');
