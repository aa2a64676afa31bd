/**
 * Picks the text and ground colours of a label by one index into parallel lists, so the three
 * lists must stay equally long.
 */
const light = '#524633,#563F30,#5F3F3F,#5A4349,#474453,#3C4555,#3D4A44,#4E3F3A,#44444A,#88888F'.split(',');
const lightGround = '#FAECCC,#F8E1CB,#F9DCD9,#F7E3EA,#E2E0F2,#D6E9F5,#DAEDDE,#E7DDD6,#E2E2E6,#ECECEE'.split(
  ',',
);
const darkGround = '#664D22,#6E3E22,#622F33,#5B3355,#443366,#233F66,#244833,#4C3333,#444,#333'.split(',');

/** The colours of a speaker's label. After ten speakers they begin again. */
export function speakerColours(speaker: number, isDark: boolean): { color: string; backgroundColor: string } {
  // Speaker 12 gets index 2 and so looks like speaker 2.
  const index = speaker % light.length;
  return isDark
    ? { color: 'rgba(249, 249, 249, 0.8)', backgroundColor: darkGround[index] }
    : { color: light[index], backgroundColor: lightGround[index] };
}
