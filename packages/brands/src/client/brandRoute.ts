/** What a path of the service is called in logs and reports, where nobody's names belong. */
export function routeTemplate(path: string): { route: string; kit?: string } {
  const [plain = ''] = path.split('?');
  const project = /^(\/v1\/home\/memory\/projects?)\/[^/]+(\/brands\/[^/]+|\/brands|\/items)?$/.exec(plain);
  if (project) {
    const [, base, below = ''] = project;
    // "/brands/k1" becomes "/brands/{kit}", while a bare "/brands" has nothing after it to hide
    // and stays.
    return { route: `${base}/{id}${below.replace(/^\/brands\/.+/, '/brands/{kit}')}` };
  }
  const kit = /^(\/v1\/(?:brand-kits|brand\/kits))\/([^/]+)(.*)$/.exec(plain);
  if (!kit) return { route: plain };
  const [, base, id = '', below = ''] = kit;
  // The path of a colour ends in the colour's name, which somebody chose, so all of it is
  // replaced.
  const isColor = below.startsWith('/items/colors/');
  return { route: `${base}/{id}${isColor ? '/items/colors/{name}' : below}`, kit: decoded(id) };
}

function decoded(id: string): string {
  try {
    return decodeURIComponent(id);
  } catch {
    // A malformed escape makes decoding throw, and a report should not fail over that.
    return id;
  }
}

/** "POST /v1/brand/kits/{id}/items" is "post-items". */
export function actionOf(method: string, route: string): string {
  // "/v1/brand-kits/{id}" leaves only "brand-kits", so its DELETE is "delete-brand-kits".
  const words = route.split('/').filter((part) => part && !part.startsWith('{') && part !== 'v1');
  return `${method.toLowerCase()}-${words.at(-1) ?? 'brand'}`;
}
