import { isPlainObject } from '../../../common/data/isPlainObject';

export interface FeatureNode {
  enabled: boolean;
  children?: FeatureTree;
}
export type FeatureTree = { [name: string]: FeatureNode };

/** Feature name to the dotted path of its node. */
export type FeaturePaths = { [name: string]: string };

export const features: FeatureTree = {};
const featurePaths: FeaturePaths = {};

/** Switches features. One that is switched on takes its ancestors with it; switching off leaves them. */
export function setFeatures(
  settings: { [name: string]: boolean },
  paths: FeaturePaths = featurePaths,
  tree: FeatureTree = features,
): void {
  if (!isPlainObject(settings)) throw new Error('settingMap is required and must be object');
  for (const [name, enabled] of Object.entries(settings)) {
    const path = Object.hasOwn(paths, name) ? paths[name].split('.') : undefined;
    if (!path) throw new Error('cannot find given featureName');
    let level: FeatureTree = tree;
    path.forEach((segment, depth) => {
      const node = level[segment];
      if (enabled || depth === path.length - 1) node.enabled = enabled;
      level = node.children ?? {};
    });
  }
}
