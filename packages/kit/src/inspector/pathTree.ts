interface PathNode {
  /** One segment. */
  name: string;
  /** The segments from the root to here, joined by "/". */
  fullPath: string;
  /** In the order first seen. */
  children: Map<string, PathNode>;
  /** A path can be a file and the folder of others. */
  isFile: boolean;
}

/** The tree of project paths. */
export function buildPathTree(paths: readonly string[]): PathNode {
  const root: PathNode = { name: '', fullPath: '', children: new Map(), isFile: false };
  for (const path of paths) {
    let node = root;
    for (const name of path.split('/')) {
      let child = node.children.get(name);
      if (!child) {
        child = {
          name,
          fullPath: node === root ? name : `${node.fullPath}/${name}`,
          children: new Map(),
          isFile: false,
        };
        node.children.set(name, child);
      }
      node = child;
    }
    node.isFile = true;
  }
  return root;
}
