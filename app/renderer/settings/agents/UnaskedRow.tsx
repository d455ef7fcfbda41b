import { SavedSwitchRow } from '../rows/SavedSwitchRow.tsx';

const read = () => desktop.agent.requestsUnasked();
const save = (wanted: boolean) => desktop.agent.setRequestsUnasked(wanted);

/** Whether requests of connected outside agents run at once. */
export const UnaskedRow = () => <SavedSwitchRow setting="requestsUnasked" read={read} save={save} />;
