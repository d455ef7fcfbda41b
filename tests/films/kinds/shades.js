// Puts two colours on the global scope, where the importing worker reads them.
globalThis.shades = ['crimson', 'navy'];
