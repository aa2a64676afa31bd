/** Most notes are never near a template: what draws one is a file of its own. A failed fetch can be repeated. */
export const loadViews = () =>
  import(
    /* webpackMode: "lazy", webpackChunkName: "brimPattern/template-manager/views" */ '../components/views'
  );

export type Views = Awaited<ReturnType<typeof loadViews>>;
