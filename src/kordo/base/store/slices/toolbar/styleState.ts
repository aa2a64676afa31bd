/** The formatting at the cursor, as the toolbars show it and the host hears it. */
export interface StyleState {
  /**
   * Which formats are on, by command name. The three records share some names but not all:
   * `highlight` has a state and a value, `undo` only an entry in `enabled`.
   */
  state: Record<string, boolean>;
  /**
   * For formats with more than on and off, such as 'p' for `heading`.
   */
  value: Record<string, string | false | null>;
  enabled: Record<string, boolean>;
}

/**
 * Splits on runs of white space, so a list may break over lines: "bold\n  italic" gives { bold:
 * false, italic: false }. A blank at either end of the list would add an entry with an empty name.
 */
const allFalse = (names: string) => Object.fromEntries(names.split(/\s+/).map(name => [name, false]));

/** Before anything is known of a note. */
export const plainStyles: StyleState = {
  state: allFalse(
    `bookfragment userexperience bold italic underline highlight code strikethrough insertorderedlist
      insertunorderedlist inserttodolist inserttodo superscript subscript justifyleft justifyright
      justifycenter justifyfull lineheight codeblock blockquote callout mergecells onlinevideo baidumap`,
  ),
  value: {
    annotate: false,
    heading: 'p',
    fontname: null,
    fontsize: null,
    forecolor: 'rgb(61,69,77)',
    insertunorderedlist: 'none',
    highlight: false,
    lineheight: '1.65',
  },
  enabled: allFalse(
    `annotate heading insertorderedlist insertunorderedlist inserttodolist inserttodo inserttable
      insertsmarttable mergecells migratetable inserthorizontalrule codeblock blockquote callout code undo
      redo task createlink crypt indent outdent justifyleft justifyright justifycenter justifyfull resources
      onlinevideo comment ai`,
  ),
};
