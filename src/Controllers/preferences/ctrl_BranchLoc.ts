import { ScenaGlobal } from '../../Common/ScenaGlobal';
import { device } from '../../device';
import type { ScreenScope } from '../../framework/types';
import type { BrokerList } from '../../Services/brokerList';
import { callNumber } from '../../Services/outsideApps';
import {
  type BranchCity,
  type BranchRecord,
  branches,
  citiesOf,
  nearestFirst,
  type Place,
  placeOf,
} from '../../Trading/preferences/branches';

export interface BranchLocScope extends ScreenScope {
  BranchLocatorDetails: BrokerList<BranchRecord>;
  BranchCities: readonly BranchCity[];
  Selected_City: BranchCity | undefined;
  /** Where the map looks. */
  centre: Place | undefined;
  /** Of the device, when it tells. */
  here: Place | undefined;
  ShowLocation(): void;
  call(number: string): void;
}

/** Where the broker's branches are, the nearest first. */
export function BranchLocCtrl(scope: BranchLocScope): void {
  scope.ShowLocation = () => {
    const first = scope.Selected_City?.items.find((branch) => placeOf(branch));
    if (first) scope.centre = placeOf(first);
  };
  scope.call = (number) => void callNumber(number);

  const show = (list: readonly BranchRecord[], city?: string) => {
    scope.BranchCities = citiesOf(list);
    scope.Selected_City = scope.BranchCities.find(({ City }) => City === city) ?? scope.BranchCities[0];
    scope.ShowLocation();
  };
  const locate = async () => {
    const first = scope.Selected_City;
    const position = await device.position();
    ScenaGlobal.UserGeoLocLatitude = position ? String(position.latitude) : '';
    ScenaGlobal.UserGeoLocLongitude = position ? String(position.longitude) : '';
    const known = scope.BranchLocatorDetails.result ?? [];
    if (!position || known.length === 0) return;
    scope.here = [position.latitude, position.longitude];
    // a phone may take long to find itself: the client has chosen a city meanwhile
    const chosen = scope.Selected_City === first ? undefined : scope.Selected_City?.City;
    show(nearestFirst(known, scope.here), chosen);
    if (!chosen) scope.centre = scope.here;
    scope.refresh();
  };

  scope.on('ScreenBeforeEnter', () => {
    scope.BranchCities = [];
    scope.BranchLocatorDetails = branches();
    scope.BranchLocatorDetails.load(() => {
      show(scope.BranchLocatorDetails.result ?? []);
      scope.refresh();
      void locate();
    });
  });
}
