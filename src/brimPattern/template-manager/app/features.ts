/**
 * Keeps a tree of features that can be switched by name alone. The tree is flattened into a map
 * from name to dotted path, and a setting walks that path from the root to the feature it names.
 */
interface Feature {
  enabled: boolean;
  children: Record<string, Feature>;
}

type Settings = { readonly [feature: string]: boolean };

const on = (children: Feature['children'] = {}): Feature => ({ enabled: true, children });

/** What the client that the script was built for offers. */
const features: Feature['children'] = {
  template: on({ businessTemplate: on(), personalTemplate: on() }),
  kordo: on({ typeBehind: on() }),
};

export const clientFeatures: Record<string, Settings | undefined> = {
  web: { template: false },
  mac: { template: false },
  win: { businessTemplate: false, kordo: false },
  ios: { kordo: false },
  android: { typeBehind: false },
};

/**
 * Gives pairs such as ['typeBehind', 'kordo.typeBehind']. Names must be unique in the whole tree,
 * since the map made of the pairs keeps one path for a name.
 */
const pathsOf = (level: Feature['children'], above = ''): [string, string][] =>
  Object.entries(level).flatMap(([name, { children }]): [string, string][] => [
    [name, above + name],
    ...pathsOf(children, `${above}${name}.`),
  ]);

/** A feature that is switched on switches on those it belongs to. */
export function setFeatures(settingMap: Settings, pathMap = Object.fromEntries(pathsOf(features))): void {
  if (Object.prototype.toString.call(settingMap) !== '[object Object]')
    throw new Error('settingMap is required and must be object');
  // Settings are applied in order, so those before an unknown name have taken effect when it
  // throws.
  for (const [name, setting] of Object.entries(settingMap)) {
    if (!Object.hasOwn(pathMap, name)) throw new Error('cannot find given featureName');
    // The root is a throwaway, but its children are the shared tree.
    let feature = on(features);
    for (const step of pathMap[name].split('.')) {
      feature = feature.children[step];
      if (setting) feature.enabled = true;
    }
    // Switching off touches this feature's own flag alone.
    feature.enabled = setting;
  }
}
