// Functions that the engine's protocol lacks, for the program that started the engine.
const zoom = async (windowId, factor) => {
    const [tab] = await chrome.tabs.query({windowId});
    await chrome.tabs.setZoomSettings(tab.id, {scope: 'per-tab'});
    await chrome.tabs.setZoom(tab.id, factor);
};

const zoomed = async windowId => {
    const [tab] = await chrome.tabs.query({windowId});
    return chrome.tabs.getZoom(tab.id);
};

// Returns number and file of the newest download from this address that was not returned before. Waits until
// the file is known.
const known = new Set();
const find = async address => {
    for (let missed = 0; missed < 100;) {
        const all = await chrome.downloads.search({orderBy: ['-startTime'], finalUrl: address});
        const found = all.find(each => !known.has(each.id));
        if (found?.filename) {
            known.add(found.id);
            return [found.id, found.filename];
        }
        if (!found) ++missed;
        await new Promise(resolve => setTimeout(resolve, 50));
    }
};
const change = async (id, what) => {
    await chrome.downloads[what](id);
    return true;
};
