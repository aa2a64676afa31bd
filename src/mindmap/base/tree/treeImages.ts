/*
 * Moves image addresses between a tree and a map of resources keyed by hash, and gathers the
 * hashes in use. Every exported function goes through one generator, which visits shown and folded
 * nodes alike. Addresses are set or deleted in the given records themselves, whatever is returned.
 */
import type { MindMapNode, MindMapResource, RelatedImage, ResourceMap } from './treeRecord';
import { walkTree } from './walkTree';

const copyOf = <T>(value: T): T => JSON.parse(JSON.stringify(value));

function* imagesOf(tree: MindMapNode): Generator<RelatedImage> {
  for (const { relatedImage } of walkTree(tree)) if (relatedImage) yield relatedImage;
}

/**
 * `Object.hasOwn` keeps a hash such as "constructor" from finding what plain objects inherit.
 */
const resourceOf = (map: ResourceMap, { hash }: RelatedImage): MindMapResource | undefined =>
  hash && Object.hasOwn(map, hash) ? map[hash] : undefined;

/** Takes the addresses, which hold on this device only, from the tree's images; answers with a copy. */
export function removeImageUrl<Tree extends MindMapNode>(tree: Tree): Tree {
  for (const image of imagesOf(tree)) {
    delete image.url;
    if (image.baseUrl) delete image.baseUrl;
  }
  return copyOf(tree);
}

export function setNodeImageUrl<Tree extends MindMapNode>(
  tree: Tree,
  map: ResourceMap,
  withThumbnails = false,
): Tree {
  for (const image of imagesOf(tree)) {
    const resource = resourceOf(map, image);
    // An image whose resource is unknown keeps the address it has.
    if (!resource) continue;
    image.url = resource.url ?? '';
    if (withThumbnails) image.thumb = resource.thumb ?? '';
  }
  return tree;
}

export function setResourceMapWthThumb(tree: MindMapNode, map: ResourceMap): ResourceMap {
  for (const image of imagesOf(tree)) {
    const resource = resourceOf(map, image);
    // Nodes that share a hash write to the same record, and the last one walked wins.
    if (resource) Object.assign(resource, { thumb: image.thumb ?? '', baseUrl: image.baseUrl ?? '' });
  }
  // A new outer object around the same records.
  return { ...map };
}

/** The hash of every node's image: once for each node that shows it. */
export function getHashProperty(tree: MindMapNode): (string | undefined)[] {
  return [...imagesOf(tree)].map(image => image.hash);
}

/** How many nodes show each image. */
export function getHashMap(tree: MindMapNode, counts: Record<string, number> = {}): Record<string, number> {
  // Images without a hash are counted together under the empty key.
  for (const { hash = '' } of imagesOf(tree)) counts[hash] = (counts[hash] ?? 0) + 1;
  return counts;
}

export function getResourcesList(tree: MindMapNode, list: { hash?: string }[] = []): { hash?: string }[] {
  const all = copyOf(list);
  for (const { hash } of imagesOf(tree)) if (!all.some(known => known.hash === hash)) all.push({ hash });
  return all;
}
