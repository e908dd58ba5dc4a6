// Which ways the descent should face.
import { t } from '../../../core/language/i18n.ts';
import { createRose } from '../../controls/rose.ts';
import { asked, hint, shareSlider } from './fields.ts';
import type { Popover } from './popover.ts';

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
      hint(
        t(
          'The rim shows regional new snow. An orange outline marks an aspect named in the bulletin.',
        ),
      ),
    );
    void regionalSnow.byAspect().then((snow) => {
      if (!snow || !isOpen()) return;
      if (snow.newCm) rose.setShade(snow.newCm, t('regional new snow (cm)'));
      if (snow.problems) rose.setFlags(snow.problems, t('bulletin problem aspect'));
    });
    return undefined;
  },
};
