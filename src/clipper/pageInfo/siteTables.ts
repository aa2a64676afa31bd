/** Sites whose article is a handful of parts of a page, which the clip gathers in a box of their own. */
export const specialCasesInsertBox: Record<string, { container: string; include: string } | undefined> = {
  'blog.corvanta.com': {
    container: '#page-wrap > section > article',
    include: 'h2, .p-meta, .post-meta, .thumbnail, .art-content',
  },
  'erecipe.woman.excite.co.jp': {
    container: 'div#main',
    include: '.recipeTitle, .recipeMain, #howTo',
  },
  'nomnompaleo.com': {
    container: 'section article.text',
    include: 'header, section',
  },
  'www.foodnetwork.com': {
    container: '#fn-w',
    include: '.rcp-head, .tabnav, #recipe-lead, .w-inner, .body-text',
  },
};

/** Sites, without a leading "www.", whose article is the first element that one of the selectors finds. */
export const specialCases: Record<string, string[] | undefined> = {
  'penny-arcade.com': ['div.contentArea > div.comic > img'],
  'thepioneerwoman.com': ['div.entry-content'],
  'thewirecutter.com': ['div#content'],
  'katespade.com': ['div#pdpMain'],
  'threadless.com': ['section.product_section'],
  'yelp.com': ['div#bizBox'],
  'flickr.com': ['div#photo'],
  'instagr.am': ['div.stage > div.stage-inner'],
  'stackoverflow.com': ['div#mainbar'],
  'makeprojects.com': ['div#guideMain'],
  'cookpad.com': ['div#main #recipe'],
  'imgur.com': ['div.image'],
  'smittenkitchen.com': ['div.entry'],
  'allrecipes.com': ['div#content-wrapper'],
  'qwantz.com': ['img.comic'],
  'questionablecontent.net': ['img#strip'],
  'dieselsweeties.com': ['div#content'],
  'twitter.com': ['.permalink', 'div.content-main'],
  'blog.corvanta.com': ['.post'],
};

export const hostWithoutWww = (host: string): string => host.replace(/^www\./, '');
