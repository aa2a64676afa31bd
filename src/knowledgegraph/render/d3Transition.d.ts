import 'd3-selection';

/** The part of d3-transition that pan and zoom bring along and the renderer uses. */
declare module 'd3-selection' {
  interface Selection<GElement extends BaseType, Datum, PElement extends BaseType, PDatum> {
    interrupt(): this;
    // biome-ignore lint/suspicious/noExplicitAny: the zoom takes a whole transition, whose types aren't installed
    transition(): { duration(milliseconds: number): any };
  }
}
