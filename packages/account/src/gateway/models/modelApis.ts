/** A question to a model, in either of the two forms that agents speak. */
export type ModelCall = Record<string, unknown>;

export interface ModelApi {
  name: 'messages' | 'responses';
  /** What grows with a conversation. */
  list: 'messages' | 'input';
  failure: (type: string, message: string) => object;
  /** The data of a picture, and what stands in its place once the service has refused it. */
  pictureIn: (item: ModelCall) => string | undefined;
  inItsPlace: ModelCall;
}

const words = 'A picture stood here. The model’s service refused it.';

export const modelApis: Record<ModelApi['name'], ModelApi> = {
  messages: {
    name: 'messages',
    list: 'messages',
    failure: (type, message) => ({ type: 'error', error: { type, message } }),
    pictureIn: ({ source, type }) => (type === 'image' ? dataOf((source as ModelCall | undefined)?.data) : undefined),
    inItsPlace: { type: 'text', text: words },
  },
  responses: {
    name: 'responses',
    list: 'input',
    failure: (type, message) => ({ error: { type, code: type, message } }),
    pictureIn: ({ image_url, type }) => (type === 'input_image' ? dataOf(image_url) : undefined),
    inItsPlace: { type: 'input_text', text: words },
  },
};

const dataOf = (value: unknown) => (typeof value === 'string' ? value.replace(/^data:[^,]*,/, '') : undefined);

/** What tools are described with holds no pictures, whatever it looks like. */
const toolLists = new Set(['additional_tools', 'tool_search_output']);

/** Every picture of a call, the first one first. `at`: its place, as "messages.3.content.1". */
export function* picturesOf(
  api: ModelApi,
  value: unknown,
  path: readonly (string | number)[] = [],
): Generator<{ at: string; data: string; replace: () => void }> {
  if (typeof value !== 'object' || value === null) return;
  const { type } = value as ModelCall;
  if (type === 'input_json') return;
  for (const [name, item] of Object.entries(value)) {
    if (name === 'tools' && toolLists.has(type as string)) continue;
    const data = typeof item === 'object' && item !== null ? api.pictureIn(item as ModelCall) : undefined;
    if (data === undefined) yield* picturesOf(api, item, [...path, name]);
    else
      yield { at: [...path, name].join('.'), data, replace: () => void ((value as ModelCall)[name] = api.inItsPlace) };
  }
}
