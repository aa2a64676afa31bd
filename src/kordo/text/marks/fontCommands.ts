/*
 * Adds web fonts to the page and changes the font that notes have by default. The first command
 * turns font descriptions into CSS rules and appends them in a style element. The second writes
 * the new defaults to the store and the shared configuration, then has the view and the host-side
 * listener of the editor instance catch up.
 */
import type { CommandModule } from '../../base/commands/commandModule';
import { editorConfig } from '../../base/config/editorConfig';
import { getEditorInstance } from '../../base/editor/editorInstance';
import { setDefaultFont } from '../../base/store/actions';
import { dispatchToStore } from '../../base/store/editorStore';

interface WebFont {
  fontname?: string;
  src?: string | string[];
}

/**
 * Writes characters that would end a CSS string as hex escapes. The space behind ends the escape:
 * a"b becomes a\22 b, whereas \22b would be read as one longer code.
 */
const escaped = (text: string) =>
  text.replace(/['"\\\n\r\f<]/g, char => `\\${char.codePointAt(0)?.toString(16)} `);

function fontFace({ fontname, src }: WebFont): string | undefined {
  const urls = [src ?? []].flat().filter(Boolean);
  if (!fontname || !urls.length) return;
  // Other names than plain ones are quoted, after losing a pair of quotes they came with: 'My
  // Font' becomes "My Font".
  const family = /^[\w-]+$/.test(fontname)
    ? fontname
    : `"${escaped(fontname.replace(/^(["'])(.*)\1$/, '$2'))}"`;
  const sources = urls.map(url => `url('${escaped(url)}')`).join(', ');
  return `@font-face { font-family: ${family}; src: ${sources}; }`;
}

export const injectFontCommand: CommandModule<WebFont | WebFont[]> = {
  execCommand({ value, dispatch }) {
    // Fonts without a name or a source give no rule and drop out here.
    const rules = [value ?? []].flat().flatMap(font => fontFace(font) ?? []);
    if (!rules.length || !dispatch) return rules.length > 0;
    const style = document.createElement('style');
    style.textContent = rules.join('\n');
    (document.head ?? document.body).append(style);
    return true;
  },
};

export const setDefaultFontCommand: CommandModule<{
  fontSize?: string | number;
  fontFamily?: string;
  fontDisplayName?: string;
}> = {
  execCommand({ value, dispatch, view }) {
    const { fontSize, fontFamily, fontDisplayName } = value ?? {};
    const size = Number.parseInt(String(fontSize), 10);
    // A missing or unreadable size parses to NaN, which fails this comparison too; "size <= 0"
    // would let it through.
    if (!(size > 0) && !fontFamily) return false;
    if (!dispatch) return true;
    if (size > 0) dispatchToStore(setDefaultFont({ defaultFontSize: size }));
    const config = editorConfig.getConfig();
    if (fontFamily) {
      // Changed in place, so whoever reads the defaults from the configuration afterwards gets the
      // new font.
      Object.assign(config.defaults, {
        fontname: fontFamily,
        fontDisplayName: fontDisplayName || fontFamily,
      });
      dispatchToStore(setDefaultFont({ defaultFontFamily: fontFamily }));
    }
    // The view takes the note's style from the store whenever it is updated.
    view.setProps({ config });
    getEditorInstance()?.maybeStyleChangedNotification();
    return true;
  },
};
