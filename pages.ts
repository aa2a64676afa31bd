/**
 * Every page and every single-file script that the build writes. The native app, and pages that
 * frame other pages, load them by these names.
 */
export interface Page {
  /** The program's first module. */
  script: string;
  /** The page's HTML, without its style sheet and scripts: the build puts those in. */
  template: string;
  /**
   * An editor page's command object must exist before the body is read, so its scripts block.
   * Pages that mount by themselves load theirs deferred.
   */
  scriptLoading: 'blocking' | 'defer';
  /** Further names under which the same page is written. */
  copies?: string[];
}

export const pages: Record<string, Page> = {
  'kordo-android': {
    script: './src/kordo/shell/page.ts',
    template: './src/kordo/shell/pages/kordo.html',
    scriptLoading: 'blocking',
    copies: ['kordo-ios', 'kordo-mac', 'kordo-win', 'kordo-web', 'kordo-applet'],
  },
  'kordo-framed': {
    script: './src/kordo/shell/page.ts',
    template: './src/kordo/shell/pages/framed.html',
    scriptLoading: 'blocking',
  },
  'dravo-android': {
    script: './src/dravo/shell/page.ts',
    template: './src/dravo/shell/pages/dravo.html',
    scriptLoading: 'blocking',
    copies: ['dravo-ios', 'dravo-mac', 'dravo-win', 'dravo-web'],
  },
  'vq-android-min': {
    script: './src/dravo/shell/classicPage.ts',
    template: './src/dravo/shell/pages/classic.html',
    scriptLoading: 'blocking',
    copies: ['vq-android'],
  },
  math_mobile_preview: {
    script: './src/kordo/cards/formulaPreview/page.ts',
    template: './src/kordo/cards/formulaPreview/math_mobile_preview.html',
    scriptLoading: 'defer',
  },
  'ai_media/index': {
    script: './src/mediaPage/page.tsx',
    template: './src/mediaPage/page.html',
    scriptLoading: 'defer',
  },
  'knowledgegraph/index': {
    script: './src/knowledgegraph/index.ts',
    template: './src/knowledgegraph/page.html',
    scriptLoading: 'defer',
  },
  'knowledgegraph/simple': {
    script: './src/knowledgegraph/simple.ts',
    template: './src/knowledgegraph/page.html',
    scriptLoading: 'defer',
  },
  'mindmap/index': {
    script: './src/mindmap/page/main.ts',
    template: './src/mindmap/page/page.html',
    scriptLoading: 'defer',
  },
  'brimPattern/index': {
    script: './src/brimPattern/shell/main.tsx',
    template: './src/brimPattern/shell/page.html',
    scriptLoading: 'defer',
  },
  'comm_engine/index': {
    script: './src/comm_engine/main.ts',
    template: './src/comm_engine/index.html',
    scriptLoading: 'defer',
  },
};

/** Scripts with a fixed name that bring all they need: other pages, or the host, load them alone. */
export const scripts: Record<string, string> = {
  ...clipperScripts(
    'platform',
    'queryLibLuzenta',
    'makeQueryLibAvailableForLuzenta',
    'GlobalUtils',
    'PageInfo',
  ),
  ...clipperScripts('detect', 'next', 'html_serializer', 'init'),
  ...clipperScripts('qzdomclipper/QZClipperBridge', 'qzdomclipper/QZUtility', 'qzdomclipper/QZDOMClipper'),
  'mindmap/outline': './src/mindmap/outline/standalone/outline.ts',
  // It fetches `views.js` from beside itself when it first has something to draw.
  'brimPattern/template-manager/templatemanager': './src/brimPattern/template-manager/templatemanager.ts',
};

/** Scripts that the host evaluates for a value: their default export. */
export const evaluatedScripts: Record<string, string> = {
  ...clipperScripts('findRemoteSheets', 'replaceRemoteStyleSheet', 'qzdomclipper/FindCoverVideoSources'),
};

/** Scripts that the app fills in before it runs them in a page. */
export const bootScripts: Record<string, string> = {
  'wj_local/init': './src/wj_local/init.js.template',
  'wj_local/init_classic': './src/wj_local/init_classic.js.template',
  'template_local/init': './src/template_local/init.js.template',
};

function clipperScripts(...names: string[]): Record<string, string> {
  return Object.fromEntries(names.map(name => [`clipper/${name}`, `./src/clipper/scripts/${name}.ts`]));
}
