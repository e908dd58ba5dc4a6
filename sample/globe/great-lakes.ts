// The lakes that are seen from space, as half their width in kilometres and a line along their middle.
// From general knowledge, good to some ten kilometres.
const LAKES = `
60|-91.3 47.0|-88.8 47.7|-86.3 47.7|-84.9 46.9
45|-87.2 42.2|-87.1 43.5|-86.8 44.8|-86.0 45.6
55|-82.0 43.9|-82.3 44.8|-83.0 45.6
33|-82.8 41.7|-81.2 42.2|-79.4 42.7
30|-79.2 43.5|-77.8 43.6|-76.6 43.8
25|-97.2 50.9|-97.6 52.2|-98.6 53.6
55|-122.6 66.1|-119.6 65.8
35|-115.6 61.4|-112.5 62.3
90|32.5 -0.4|33.3 -1.6
24|29.3 -3.6|29.6 -5.2|30.6 -7.2|31.0 -8.6
24|34.2 -9.8|34.5 -11.6|34.8 -13.8
20|104.0 51.6|106.2 52.6|108.2 53.8|109.5 55.5
50|31.2 60.4|31.7 61.1
35|35.3 61.9|35.8 61.1
12|74.2 46.0|76.5 46.5|78.8 46.6
25|75.8 42.4|78.2 42.4
30|13.3 59.1|12.8 58.7
`;

export const GREAT_LAKES = LAKES.trim()
  .split('\n')
  .map((row) => {
    const [halfWidthKm, ...points] = row.split('|');
    return {
      halfWidthM: 1000 * Number(halfWidthKm),
      line: points.map((point) => {
        const [lon, lat] = point.split(' ').map(Number);
        return { lon, lat };
      }),
    };
  });
