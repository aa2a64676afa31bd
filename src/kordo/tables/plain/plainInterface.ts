import { onFirstUse } from '../onFirstUse';

/** The controls around plain tables, and their menu. */
export const plainInterface = onFirstUse(async () => {
  const [controls, menu] = await Promise.all([
    import(/* webpackChunkName: "plain-tables" */ './TableAdornments'),
    import(/* webpackChunkName: "plain-tables" */ './showTableCellMenu'),
  ]);
  return { ...controls, ...menu };
});
