import { later } from '../../frame/screens/later.tsx';

/** Its languages are read when somebody first looks at code. */
export const CodeEditor = later(async () => (await import('./CodeEditor.tsx')).CodeEditor);
