/** What the stand-in catalogue offers. A note is a title and its headings. */

const note = (title, ...headings) => ({ title, headings });
/**
 * Makes a template of one note, which bears the template's own title. `badge` and `hasPicture`
 * stay undefined unless `more` brings them, and `JSON.stringify` leaves such keys out.
 */
const single = (title, description, headings, more = {}) => ({
  title,
  description,
  templateType: 'NOTE',
  notes: [{ title, headings, hasPicture: more.hasPicture }],
  badge: more.badge,
});

/**
 * Has a name of its own because several lists below hold it. They share this one object, so an
 * edit here shows in all of them.
 */
const minutes = single(
  'Meeting minutes',
  'Who was there, what was decided and who does what by when.',
  ['Who is here', 'What we decided', 'Who does what'],
  { badge: 'HOT' },
);
const plan = single(
  'Project plan',
  'From the goal to the first steps, on one page.',
  ['Goal', 'Steps', 'Questions'],
  { badge: 'FEATURED', hasPicture: true },
);
/**
 * Serves twice as a whole list in the series, under "At work" and "Every day", and opens
 * `sampleTemplates`.
 */
const work = [
  minutes,
  plan,
  single(
    'Job interview',
    'The same questions for every candidate.',
    ['The role', 'Questions', 'Impression'],
    { badge: 'LATESR' },
  ),
  single('Retrospective', 'Look back together, and change one thing.', [
    'What went well',
    'What didn’t',
    'What we try next',
  ]),
  single('Weekly report', 'Five minutes every Friday.', ['Done', 'Next', 'In the way']),
  single('Checklist', 'For what mustn’t be forgotten.', ['Goal', 'Steps', 'Questions']),
  single('Decision', 'The options, and why one of them won.', ['The question', 'Options', 'What we chose']),
  single('Memo', 'One subject, briefly.', ['Subject', 'Background', 'Proposal']),
];
/**
 * A template of type NOTEBOOK keeps its notes inside `notebooks`, each with a `bookName`, and has
 * no `notes` beside them. The diary is spread into a new object because `note` takes only a title
 * and headings, and would count `hasPicture` as one more heading.
 */
const journey = {
  title: 'Journey',
  description: 'Plan it, pack for it, and remember it.',
  templateType: 'NOTEBOOK',
  badge: 'HOT',
  notebooks: [
    {
      bookName: 'Journey',
      notes: [
        note('Packing list', 'Tent', 'Sleeping bag', 'Map'),
        { ...note('Travel diary', 'Where we were', 'What we ate', 'What we’ll remember'), hasPicture: true },
      ],
    },
  ],
};
/**
 * A SPACE can hold both: `notes` that lie directly in it, and `notebooks` with notes of their own.
 */
const team = {
  title: 'Team handbook',
  description: 'A space for all that a new colleague asks.',
  templateType: 'SPACE',
  badge: 'FEATURED',
  notes: [note('Welcome', 'Who we are', 'Your first week')],
  notebooks: [
    {
      bookName: 'How we work',
      notes: [note('Meetings', 'Daily', 'Weekly'), note('Tools', 'Notes', 'Calendar')],
    },
    { bookName: 'Projects', notes: [note('Roadmap', 'Now', 'Next', 'Later')] },
  ],
};
/**
 * The first entry is also picked by its place, as `learning[0]`, for the "For you" series. A new
 * template put in front would take over that recommendation.
 */
const learning = [
  single('读书笔记', '记下作者、摘录和自己的感想。', ['作者', '摘录', '感想'], { badge: 'LATESR' }),
  single('Vocabulary', 'New words, with a sentence for each.', ['Word', 'Meaning']),
  single('Lecture notes', 'Cues, notes and a summary.', ['Cues', 'Notes', 'Summary']),
];
/**
 * Here too the place counts: `home[0]` is the recipe that "For you" recommends.
 */
const home = [
  single('Recipe', 'What goes in, and in which order.', ['Ingredients', 'Method'], { hasPicture: true }),
  single('Monthly budget', 'Where the money goes.', ['Income', 'Fixed costs', 'What is left']),
];

/**
 * Holds every template above once, 8 + 1 + 1 + 3 + 2 = 15 in all. A template added to `work`,
 * `learning` or `home` comes in by itself; one that stands alone, like `journey`, must be named
 * here.
 */
export const sampleTemplates = [...work, journey, team, ...learning, ...home];
export const suggested = [plan, journey, minutes, ...learning, ...home];

/**
 * Builds the marked subseries that opens "For you" and "Work"; the other series do without one.
 */
const recommended = (...templates) => ({ name: 'Recommended', isRecommend: true, templates });

/** `type` 2 is searched in the document library, by the names of its subseries. */
export const sampleSeries = [
  {
    name: 'For you',
    subseries: [
      recommended(minutes, journey, team, learning[0], home[0]),
      { name: 'At work', templates: work },
      { name: 'Whole notebooks', templates: [journey, team] },
      { name: 'Studying', templates: learning },
    ],
  },
  {
    name: 'Work',
    subseries: [
      recommended(plan, team, minutes),
      { name: 'Every day', templates: work },
      { name: 'Teams', templates: [team] },
    ],
  },
  {
    name: 'Life',
    subseries: [
      { name: 'Travel', templates: [journey] },
      { name: 'Home', templates: home },
    ],
  },
  { name: 'Learning', subseries: [{ name: 'Studying', templates: learning }] },
  { name: 'Library', type: 2, subseries: [{ name: 'Reports' }, { name: 'Contracts' }] },
];

/**
 * Pairs of a banner's text and the template it stands for, the same object as in
 * `sampleTemplates`.
 */
export const sampleBanners = [
  ['Plan the next project', plan],
  ['Ready for the road', journey],
  ['Welcome a colleague', team],
];
