import { circleMarker, type Map as LeafletMap, map, tileLayer } from 'leaflet';
import 'leaflet/dist/leaflet.css';
import { noChange, render, type TemplateResult } from 'lit-html';
import { AsyncDirective } from 'lit-html/async-directive.js';
import { type DirectiveResult, directive, type ElementPart } from 'lit-html/directive.js';
import { type BranchRecord, type Place, placeOf } from '../../Trading/preferences/branches';

const CITY_ZOOM = 11;
/** By the broker's category; others have no mark. */
const COLOURS: Readonly<Record<string, string | undefined>> = {
  1: '#c9413b',
  2: '#2456d6',
  3: '#7b3fc4',
  4: '#c96a12',
};

export interface BranchMapOptions {
  tiles: string;
  branches: readonly BranchRecord[];
  centre: Place | undefined;
  /** What stands beside a mark that was tapped. */
  about: (branch: BranchRecord) => TemplateResult;
}

/** All branches on a map; it moves to another centre when there is one. */
class BranchMapDirective extends AsyncDirective {
  private shown?: LeafletMap;
  private branches?: readonly BranchRecord[];
  private centre?: Place | undefined;

  render(_options: BranchMapOptions): unknown {
    return noChange;
  }

  override update(part: ElementPart, [options]: [BranchMapOptions]): unknown {
    // a map measures its place, which it has only after the screen has been drawn
    requestAnimationFrame(() => this.isConnected && this.show(part.element as HTMLElement, options));
    return noChange;
  }

  private show(element: HTMLElement, { tiles, branches, centre, about }: BranchMapOptions): void {
    if (!this.shown) {
      this.shown = map(element, { zoomControl: false, attributionControl: false });
      tileLayer(tiles, { maxZoom: 18 }).addTo(this.shown);
    }
    if (branches !== this.branches) {
      this.branches = branches;
      const places = branches.map(placeOf).filter((place) => place !== undefined);
      if (places.length > 0)
        this.shown.fitBounds(
          places.map(([latitude, longitude]) => [latitude, longitude]),
          { animate: false },
        );
      for (const branch of branches) mark(this.shown, branch, about);
    }
    if (centre && centre !== this.centre) this.shown.setView([...centre], CITY_ZOOM, { animate: false });
    this.centre = centre;
  }

  override disconnected(): void {
    this.shown?.remove();
    this.shown = undefined as never;
    this.branches = undefined as never;
    this.centre = undefined;
  }
}

function mark(on: LeafletMap, branch: BranchRecord, about: BranchMapOptions['about']): void {
  const place = placeOf(branch);
  const fillColor = COLOURS[branch.Category];
  if (!place || !fillColor) return;
  const { x: width, y: height } = on.getSize();
  circleMarker([...place], { radius: 9, weight: 2, color: '#fff', fillColor, fillOpacity: 1 })
    .bindPopup(
      () => {
        const text = document.createElement('div');
        text.className = 'branch';
        render(about(branch), text);
        return text;
      },
      // a long address is read within a small map
      { maxWidth: Math.min(300, width - 60), maxHeight: height - 70 },
    )
    .addTo(on);
}

const bind = directive(BranchMapDirective);
export const branchMap = (options: BranchMapOptions): DirectiveResult => bind(options);
