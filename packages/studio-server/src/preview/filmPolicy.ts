/**
 * What a film may do, wherever it runs: run its code, draw and sound, read what `own` addresses serve, and fetch over https.
 * `sealed`: in an origin of its own, as in every page that shows it to a person. Only a page that records itself has the
 * origin of its server, since it keeps its pictures there; that server has nothing but the film.
 */
export function filmPolicy(own: readonly string[], { sealed }: { sealed: boolean }): string {
  const from = own.join(' ');
  return [
    "default-src 'none'",
    `script-src 'unsafe-inline' 'unsafe-eval' blob: ${from} https:`,
    `style-src 'unsafe-inline' ${from} https:`,
    `img-src ${from} data: blob: https:`,
    `media-src ${from} data: blob: https:`,
    `font-src ${from} data: https:`,
    `connect-src ${from} data: blob: https: wss:`,
    `worker-src blob:${sealed ? '' : ` ${from}`}`,
    `frame-src ${sealed ? "'none'" : from}`,
    "form-action 'none'",
    `base-uri ${from}`,
    // Keeps the film from https addresses of this computer and its network. A sealed page could not load its own files
    // so.
    ...(sealed ? [] : ['treat-as-public-address']),
    `sandbox allow-scripts${sealed ? '' : ' allow-same-origin'}`,
  ].join('; ');
}

/**
 * Goes with every film's policy, which holds back neither what a page has fetched ahead nor its calls to other browsers:
 * both reach programs of this computer. Browsers that do not know it pass it over.
 */
export const filmConnections = { 'connection-allowlist': '(response-origin "https://*:*" "wss://*:*")' };
