import { html, nothing, svg, type TemplateResult } from 'lit-html';
import { formatDate, inIndia } from '../Common/dates';
import { DrawnElement, define } from '../framework/element';
import { column, markAt, type Plot, plotOf } from '../Trading/charts/areaPlot';
import { type Bar, timeText } from '../Trading/charts/chartData';
import { FormatNumber } from '../Trading/scrips/prices';
import './areaChart.css';

interface AreaChartOptions {
  /** The newest first. */
  bars: readonly Bar[];
  /** What is charted: read out with the newest price. */
  name: string;
  decimals: number;
  /** Filled below its line. */
  isFilled: boolean;
}

/** Draws again with other bars and with another size of its place: a live price beside it costs nothing. */
class AreaChartElement extends DrawnElement<AreaChartOptions> {
  private plot: Plot | undefined;
  private chosen: Plot['marks'][number] | undefined;
  private readonly sizes = globalThis.ResizeObserver && new ResizeObserver(() => this.draw());

  override set view(options: AreaChartOptions) {
    const { bars, isFilled, name } = this.options ?? {};
    if (options.bars === bars && options.isFilled === isFilled && options.name === name) return;
    super.view = options;
  }

  override connectedCallback(): void {
    super.connectedCallback();
    this.sizes.observe(this);
  }

  override disconnectedCallback(): void {
    super.disconnectedCallback();
    this.sizes.disconnect();
  }

  override draw(): void {
    this.chosen = undefined;
    this.plot = plotOf(this.options.bars, this.clientWidth, this.clientHeight - CAPTION);
    super.draw();
  }

  private choose({ offsetX }: MouseEvent): void {
    this.chosen = this.plot && markAt(this.plot, offsetX);
    super.draw();
  }

  private readonly step = (event: KeyboardEvent) => {
    const older = { ArrowLeft: 1, ArrowRight: -1 }[event.key];
    if (!older || !this.plot) return;
    event.preventDefault();
    const { marks } = this.plot;
    const place = this.chosen ? marks.indexOf(this.chosen) + older : 0;
    this.chosen = marks[Math.min(Math.max(place, 0), marks.length - 1)];
    super.draw();
  };

  protected override template(): unknown {
    const { plot, chosen, options } = this;
    if (!plot) return nothing;
    const price = (amount: number) => FormatNumber(amount, options.decimals);
    const caption = chosen
      ? html`<span>${timeText(chosen.time, plot.isDay ? 'dd mmm yyyy HH:MM' : 'dd mmm yyyy')}</span>
          <span>${plot.isDay ? 'LTP' : 'Close'} ${price(chosen.close)}</span>
          <span>Vol ${FormatNumber(chosen.volume, 0)}</span>`
      : dayOf(plot);
    return html`<p class="touched" role="status">${caption}</p>
      <svg
        role="img"
        tabindex="0"
        @keydown=${this.step}
        aria-label="${options.name}: ${price(plot.marks[0]!.close)} at the end of the chart"
        @click=${(event: MouseEvent) => this.choose(event)}
      >
        ${options.isFilled ? svg`<path class="area" d=${plot.area} />` : nothing} ${axes(plot)}
        <path class="volumes" d=${plot.volumes} opacity=${plot.opacity} />
        ${
          plot.marks.length > 1
            ? svg`<path class="line" d=${plot.line} />`
            : svg`<circle class="dot" r="3" cx=${plot.marks[0]!.x} cy=${plot.marks[0]!.y} />`
        }
        ${chosen ? cross(plot, chosen) : nothing}
      </svg>`;
  }
}

define('area-chart', AreaChartElement);

/** Above the plot stands what was tapped. */
const CAPTION = 24;

const DAY = 'dd mmm yyyy';

/** On a Saturday, or before the opening, the hours are those of another day. */
function dayOf({ isDay, marks: [newest] }: Plot): unknown {
  const day = isDay && newest ? timeText(newest.time, DAY) : '';
  return day === formatDate(inIndia(), DAY) ? nothing : day;
}

const axes = ({ prices, times, width, height }: Plot) => svg`
  ${prices.map(
    ({ at, label }) =>
      svg`<path class="grid" d="M0 ${at}H${width}" /><text x=${width + 6} y=${at + 4}>${label}</text>`,
  )}
  ${times.map(
    // each label stays within the plot: the first begins at its time, the last ends there
    ({ at, label }) =>
      svg`<text class="time" x=${at} y=${height + 17} style="--before:${(-100 * at) / width}%">${label}</text>`,
  )}`;

function cross({ marks, height, barWidth, volumeHeight }: Plot, mark: Plot['marks'][number]) {
  const standing = volumeHeight(mark);
  return svg`<path class="cross" d="M${marks.at(-1)!.x} ${mark.y}H${marks[0]!.x}M${mark.x} 8V${height - standing}" />
    <path class="chosen" d=${column(mark.x, Math.max(1, barWidth), height, standing)} />`;
}

/**
 * The prices of a scrip as a line over the traded quantities; a tap tells of the bar nearest to it. It fills its
 * place, whose height the screen sets:
 *
 *     ${areaChart({ bars: model.OHLC_Data, name: 'ABCIND', decimals: 2, isFilled: true })}
 */
export const areaChart = (options: AreaChartOptions): TemplateResult =>
  html`<area-chart .view=${options}></area-chart>`;
