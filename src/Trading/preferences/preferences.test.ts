import { beforeEach, expect, test, vi } from 'vitest';
import { storeIn } from '../../Common/fixture';
import { Global } from '../../Common/Global';
import { ScenaGlobal } from '../../Common/ScenaGlobal';
import { fn_Preferences } from './preferences';

const kept = new Map<string, string>();

beforeEach(() => {
  kept.clear();
  storeIn(kept);
});

/** As the broker has named it, in the strip, and by the server. */
test.each([
  ['', [], '2$BANKEX|1$SENSEX|1$NIFTY', 'Nifty 50'],
  ['', ['SENSEX', 'Nifty 50'], '', 'Nifty 50'],
  ['SENSEX', [], '1$SENSEX|1$NIFTY', 'SENSEX'],
])(
  'The ticker %j, with %j in the strip and %j to choose from, is saved as %j',
  async (configured, strip, told, saved) => {
    Object.assign(Global, { DefaultTickerId: configured, PreferencesDetails: [] });
    const DefaultIndices = strip.map((name) => ({ ScripDetail: { Symbol: name } }));
    Object.assign(ScenaGlobal, { RootScope: { DefaultIndices } });
    vi.stubGlobal('fetch', async () => Response.json({ ResponseStatus: true, ResponseString: told }));
    const model = new fn_Preferences({ refresh() {} } as never);
    await vi.waitFor(() => expect(model.IDXScripList).toContain('SENSEX'));
    await model.doPreferenceSaveDetails();
    expect(JSON.parse(kept.get('Preferences')!)).toEqual([{ Name: 'Preferences', Value: saved }]);
  },
);
