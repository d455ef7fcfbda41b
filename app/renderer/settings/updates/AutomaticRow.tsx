import { SavedSwitchRow } from '../rows/SavedSwitchRow.tsx';

const read = () => desktop.update.auto();
const save = (wanted: boolean) => desktop.update.setAuto(wanted).then(() => wanted);

/** Not there where the browser fetches updates: the person installs those. */
export const AutomaticRow = () => <SavedSwitchRow setting="automaticUpdates" read={read} save={save} />;
