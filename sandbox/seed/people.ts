/** Invented people; the first dozen direct, the next dozen write, all of them act. */
export const PEOPLE =
  'Ilse Varnholt;Tomasz Wrenfield;Adaeze Okonmuo;Henrik Solbakke;Marisol Quintavel;Yusra Elmahdi;Kenji Morisaki;Beatriz Almadova;Callum Thistlewood;Noor Ravensdale;Piotr Halvarsky;Saoirse Kilbannon;Dmitri Volkenov;Amara Nwosuagu;Linnea Bergstrand;Rafael Montecristi;Priya Vaidyaraman;Jonas Petrel;Oona Hartikka;Mateus Figueroal;Greta Lindqvister;Tariq Benhaddou;Wilhelmina Strake;Chidi Abernethy;Sofia Marchetta;Elias Thornquist;Mei-Lin Zhaoying;Gustav Ehrenfeldt;Rosalind Peverell;Hamza Qureshani;Ingrid Fjellheim;Lucien Beaumarais;Keola Makanani;Vera Stanimirova;Oscar Delacroft;Zainab Oyelaran;Felix Brandtner;Catalina Ibarrola;Rhys Penhallow;Anouk Vermeiren;Samuel Oduyale;Tove Askeland;Bruno Castelnovo;Leila Farahmandi;Arthur Wexcombe;Ximena Valdovinos;Emil Raskovnik;Hana Kobayakawa;Malachi Greaves;Isolde Trevanion;Viktor Sandoreanu;Adwoa Mensahene;Clément Dufourneau;Runa Steinsdottir;Idris Fairweather;Paloma Restrepova;Anton Grivas;Mabel Thackery;Joaquin Serrador;Freya Nightingall;Omar Zaytouni;Delphine Courvoisel;Bartholomew Finch;Sunniva Haugerud;Nikolai Abramtsev;Esperanza Lugones;Theo Marchbanks;Ayumi Hoshizora;Magnus Torkildsen;Fatou Diarrabe;Cornelius Vane;Petra Novosadova;Hugo Lamberton;Siobhan Mulcreevy;Dario Benvenuti;Wanjiru Kamotho;Ludo Spiegelman;Ottilie Grasmere;Ravi Sundaresh;Mira Tallis'.split(
    ';',
  );

export const ROLES =
  'Anna;The Surveyor;Ivo;Captain Brandt;Old Marta;Inspector Hale;Joren;The Conductor;Miss Ode;Uncle Pell;Dr. Sable;Kit;The Stranger;Lena;Sergeant Noor;Father Quill;Young Tomas;The Landlady;Agnes;Radio Voice;Mr. Fenn;The Twin;Nurse Abel;Corin;The Mayor;Isa;Gatekeeper;Wren'.split(
    ';',
  );

export const STUDIOS = [
  'Lanternhouse',
  'Seventh Field',
  'Kestrel & Daughters',
  'Blue Anchor Pictures',
  'Northlight',
  'Paper Moon Works',
];

export const TAGS =
  'slow burn;found family;rain;small town;heist;sea;snowed in;based on nothing;one location;road trip;twins;ghosts;night;award winner;ensemble'.split(
    ';',
  );
