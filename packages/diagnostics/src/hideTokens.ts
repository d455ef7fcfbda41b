/** Forms in which secrets are written, and what stands in their place. */
const tokenForms: readonly [RegExp, string][] = [
  [/-----BEGIN [A-Z ]+-----[^]*?(?:-----END [A-Z ]+-----|$)/g, '<private key>'],
  [/\b(?:[spr]k|nvapi)[-_][\w*-]{12,}/g, '<token>'],
  [/\b(?:gh[opsur]|github_pat)_\w+/g, '<token>'],
  [/\b(?:glpat-|hf_|xox[a-z]-|AIza|AKIA|ASIA|eyJ)[\w.-]{12,}/g, '<token>'],
  [/\b(bearer|basic)(\s{1,8})(?=\S*\d)\S{12,}/gi, '$1$2<token>'],
  [/(:\/\/)[^\s:/@]{0,256}:(?=[^\s/@]*[^\d\s/@])[^\s/@]+(?=@)/g, '$1<credentials>'],
  [
    /((?:\\?")?[\w-]{0,40}(?:api[-_]?key|credential|passphrase|passw(?:or)?d|secret|token)[\w-]{0,40}(?:\\?")? {0,8}[:=] {0,8}(?:\\?")?)[^\s"\\,}&<>#][^\s"\\,}&<>]*/gi,
    '$1<secret>',
  ],
];

/** A text without what looks like a key, a token or a password. */
export const hideTokens = (text: string): string =>
  tokenForms.reduce((hidden, [form, mark]) => hidden.replace(form, mark), text);
