// One case of a line's snow as numbers that are cheap to hand to a worker, and its computation.
import type { ForcingLocation, MemberSeries } from '../forcing/answer.ts';
import { forcingFor } from '../forcing/at-sample.ts';
import { FIELD_ORDER } from '../forcing/request.ts';
import type { PisteSample } from '../line/samples.ts';
import { CONFIG, type ModelConfig, scenarioById } from '../model/config.ts';
import { type MemberBands, memberBands, runColumn } from '../model/run.ts';

export interface PackedCluster {
  /** Metres that its weather was forecast for. */
  readonly ele: number;
  /** By member, field and hour. */
  readonly buf: Float32Array;
}

export interface PisteTempJob {
  /** Ends of the hours, milliseconds since 1970. */
  readonly t: readonly number[];
  readonly hours: number;
  /** Seconds that the local clock is ahead of UTC. */
  readonly offset: number;
  /** Members of each cluster. */
  readonly m: number;
  readonly clusters: readonly PackedCluster[];
  readonly samples: readonly PisteSample[];
  readonly scenario: string;
}

/** By sample and hour; NaN where nothing is known. */
export type PisteTempResult = MemberBands;

export function packCluster({ members }: ForcingLocation, ids: readonly string[]): Float32Array {
  const hours = members[0]?.T.length ?? 0;
  const buf = new Float32Array(ids.length * FIELD_ORDER.length * hours);
  const byId = new Map(members.map((member) => [member.id, member]));
  let at = 0;
  for (const id of ids) {
    for (const field of FIELD_ORDER) {
      buf.set(byId.get(id)![field], at);
      at += hours;
    }
  }
  return buf;
}

/** Without a copy. */
function memberViews(buf: Float32Array, members: number, hours: number): MemberSeries[] {
  return Array.from({ length: members }, (_, j) => {
    const series = FIELD_ORDER.map((field, k) => {
      const start = (j * FIELD_ORDER.length + k) * hours;
      return [field, buf.subarray(start, start + hours)];
    });
    return Object.fromEntries(series) as MemberSeries;
  });
}

/** The samples from `i0` up to, but not with, `i1`; it pauses after each member, a millisecond or two. */
export function* jobSteps(
  { t, hours, offset, m, clusters, samples, scenario }: PisteTempJob,
  i0: number,
  i1: number,
  cfg: ModelConfig = CONFIG,
): Generator<void, PisteTempResult> {
  const range = () => new Float32Array((i1 - i0) * hours).fill(Number.NaN);
  const [p10, p50, p90] = [range(), range(), range()];
  const chosen = scenarioById(scenario);
  const views = clusters.map(({ buf }) => memberViews(buf, m, hours));
  let n = 0;
  for (const [i, sample] of samples.slice(i0, i1).entries()) {
    if (sample.skip) continue;
    const heights = {
      clusterEle: clusters[sample.cluster]!.ele,
      sampleEle: sample.ele,
      offset,
    };
    const members: Float32Array[] = [];
    for (const member of views[sample.cluster]!) {
      members.push(runColumn(sample, forcingFor(member, t, heights, cfg), chosen, cfg));
      yield;
    }
    const band = memberBands(members, hours, cfg);
    p10.set(band.p10, i * hours);
    p50.set(band.p50, i * hours);
    p90.set(band.p90, i * hours);
    n = Math.max(n, band.n);
  }
  return { p10, p50, p90, n };
}

/** In one go. */
export function runJob(...args: Parameters<typeof jobSteps>): PisteTempResult {
  const steps = jobSteps(...args);
  let step = steps.next();
  while (!step.done) step = steps.next();
  return step.value;
}
