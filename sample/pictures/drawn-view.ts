// A drawn picture of mountains where a photo would stand.

/** Three ridges before a morning sky, of other shape for each name. */
export function drawView(name: string): string {
  const seed = [...name].reduce((sum, letter) => sum + letter.charCodeAt(0), 0);
  const ridge = (base: number, height: number, colour: string) => {
    const points = Array.from({ length: 17 }, (_, i) => {
      const rise = Math.abs(Math.sin(i * 1.7 + seed * base) + 0.6 * Math.sin(i * 0.6 + seed));
      return `${40 * i},${Math.round(base - height * rise)}`;
    });
    return `<polygon fill="${colour}" points="0,400 ${points.join(' ')} 640,400"/>`;
  };
  return `<svg xmlns="http://www.w3.org/2000/svg" width="640" height="400" viewBox="0 0 640 400">
<defs><linearGradient id="sky" x2="0" y2="1"><stop stop-color="#5d86b8"/><stop offset="1" stop-color="#f3dcc6"/></linearGradient></defs>
<rect width="640" height="400" fill="url(#sky)"/>
${ridge(250, 110, '#a9bdd4')}${ridge(310, 90, '#dfe8f1')}${ridge(380, 60, '#46586c')}</svg>`;
}

export const viewPicture = (name: string): Response =>
  new Response(drawView(name), { headers: { 'content-type': 'image/svg+xml' } });
