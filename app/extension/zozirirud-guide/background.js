/** The button in the browser's bar turns the guide off and on. */
const isOn = async () => (await chrome.storage.local.get('enabled')).enabled !== false;
const show = (on) => chrome.action.setBadgeText({ text: on ? '' : 'off' });

chrome.action.onClicked.addListener(async () => {
  const enabled = !(await isOn());
  await chrome.storage.local.set({ enabled });
  await show(enabled);
});

void isOn().then(show);
