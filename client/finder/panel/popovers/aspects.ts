// Which ways the descent should face.
import { t } from '../../../core/language/i18n.ts';
import { metric, refCm } from '../../../core/language/units.ts';
import { createRose } from '../../controls/rose.ts';
import { asked, hint, shareSlider } from './fields.ts';
import type { Popover } from './popover.ts';

/**
 * Fills the popover with a rose for choosing aspects and a slider for the least share of the
 * descent that must lie on them. Both hand their input to the shared filter state. The regional
 * snow comes later and only adds to what already stands: a shaded rim, outlines, and a hint for
 * each.
 */
export const aspects: Popover = {
  title: 'Aspect',
  fields: ['rose', 'roseMin'],
  mount(body, context) {
    const { state, change, settle, regionalSnow, isOpen } = context;
    const rose = createRose(body, {
      value: state.rose,
      onInput: (states) => change({ rose: states }),
      onChange: settle,
    });
    body.append(
      asked(
        t('Descent on these aspects: at least'),
        shareSlider(context, t('Aspect match'), state.roseMin, (roseMin) => ({ roseMin })),
      ),
    );
    // The body is shared with other popovers, so a late answer is dropped once this opening no
    // longer stands.
    void regionalSnow.byAspect().then((snow) => {
      if (!snow || !isOpen()) return;
      const { region, newCm, problems } = snow;
      if (newCm) {
        const unit = metric() ? 'cm' : 'd';
        // Each depth becomes a part of the reference depth: one equal to it gives 1, half of it
        // 0.5.
        const shade = newCm.map((depthCm) => depthCm / refCm());
        rose.setShade(shade, t('regional new snow of one day ({unit})', { unit }));
        body.append(hint(t('The rim shows the new snow of one day in {region}.', { region })));
      }
      // Without a bulletin nothing may explain outlines: all aspects would look harmless.
      if (problems) {
        rose.setFlags(problems, t('bulletin problem aspect'));
        body.append(
          hint(
            t('An orange outline marks an aspect named in the bulletin for {region}.', { region }),
          ),
        );
      }
    });
    return undefined;
  },
};
