// "perfoff" in the address switches savings off, to measure what each is worth: a dome that is not hidden ("sky"), the
// flat map loading as far as a tilted view ("radius"), memory of the falling snow that is kept ("snowrt"). Two leave out
// work instead: the sky by the hour ("skybg") and its weather ("skywx").
export type Saving = 'sky' | 'radius' | 'snowrt' | 'skybg' | 'skywx';

export const savingsOff = (q: Pick<URLSearchParams, 'get'>) =>
  new Set(q.get('perfoff')?.split(',')) as ReadonlySet<string> & { has(name: Saving): boolean };
