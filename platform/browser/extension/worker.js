// What the engine's protocol can't do. Each function is called by the program that started the engine.
const zoom = async (windowId, factor) => {
    const [tab] = await chrome.tabs.query({windowId});
    await chrome.tabs.setZoomSettings(tab.id, {scope: 'per-tab'});
    await chrome.tabs.setZoom(tab.id, factor);
};

const zoomed = async windowId => {
    const [tab] = await chrome.tabs.query({windowId});
    return chrome.tabs.getZoom(tab.id);
};

// The newest one with this address that nobody has asked for yet, and its file once that is known.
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
